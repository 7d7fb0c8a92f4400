/*
 * Moves times left in the session storage into the laps of the class test. takeOverTimes reads
 * them afresh on each call and stops at the first obstacle: too old, another class, another item
 * with open work, laps still waiting. Sending scores or starting a new test can clear the way, and
 * then it calls itself to repeat the checks. The stored times go once heat.take has accepted them,
 * or when they are over an hour old.
 */
import type { Env } from '../../../../../kit/env/env.ts'
import type { Say } from '../../../recording/messages.ts'
import { lapSeconds } from '../../../timing/run-roster/round.ts'
import { HANDOFF_KEY, type TimerHandoff } from '../../../timing/timer/handoff.ts'
import type { Entry } from '../entry/entry.ts'
import type { KeptTest, TestBook } from '../test/book.ts'
import type { ClassTest } from '../test/class-test.ts'
import { runNamed } from '../test/items.ts'
import type { Settings } from '../test/settings.ts'
import type { Heat } from './heat.ts'

const HOUR_MS = 3_600_000

interface Deps {
  env: Pick<Env, 'session' | 'clock'>
  /** The roster class of the page. */
  classId: string
  book: TestBook
  entry: Entry
  heat: Heat
  settings: Pick<Settings, 'startNewTest' | 'use'>
  hasUnsent(test: ClassTest): boolean
  /** Hands over what is still in the test; false when something stays. */
  allSent(kept: KeptTest): Promise<boolean>
  say: Say
}

/** Takes over the times that the timer page has left for this class. They stay there until they are kept here. */
export function takeOverTimes(deps: Deps) {
  const { env, classId, book, entry, heat, settings, say } = deps
  const left = readHandoff(env.session.get(HANDOFF_KEY))
  if (!left) return
  const { cid, at, project } = left
  if (env.clock.now() - at > HOUR_MS) return env.session.remove(HANDOFF_KEY)
  if (cid && cid !== classId) {
    return say('warn', '这组计次属于原班级，请切回原班级后再点名；计次已保留')
  }

  const { name } = book.item.peek()
  const test = book.test.peek()
  if (name !== project) {
    if (test.laps.length > 0 || entry.hasUnsaved()) {
      return say('warn', '当前项目还有未保存成绩或未归属计次，先完成原项目；计时器成绩已保留')
    }
    // Unsent scores go first. The next pass then finds none and can offer to archive the test.
    if (deps.hasUnsent(test)) return void sendFirst(deps)
    if (test.rows.length > 0) {
      const press = async () => {
        if (await settings.startNewTest()) takeOverTimes(deps)
      }
      const text = `当前「${name}」成绩已保存在手机。先归档本次测试，再带入「${project}」计时。`
      return say('warn', text, { action: { label: '开始新一次测试并带入', press } })
    }
    settings.use(runNamed(project))
  }
  if (heat.laps.peek().length > 0) {
    return say('warn', `「${project}」还有上一组计次没保存，先保存或删掉后再带入这次计时`)
  }
  const times = left.laps.filter((ms) => lapSeconds(ms) > 0)
  if (times.length === 0 || !heat.take(times)) return
  // Comes after heat.take, so a refused or failed change leaves the times in the storage for
  // another try.
  env.session.remove(HANDOFF_KEY)
  say('ok', `已带入 ${times.length} 次计时（${project}），按冲线顺序点学生`)
}

async function sendFirst(deps: Deps): Promise<void> {
  if (await deps.allSent(deps.book.kept.peek())) takeOverTimes(deps)
  else deps.say('warn', '当前项目还有成绩没保存好，请先保存；计时器成绩已保留')
}

function readHandoff(text: string | null): TimerHandoff | undefined {
  try {
    // A missing text is parsed as null, which Object turns into an empty object, so taking it
    // apart cannot throw. Broken JSON ends in the catch.
    const { laps, project, cid, at } = Object(JSON.parse(text ?? 'null')) as Partial<TimerHandoff>
    const times = Array.isArray(laps) ? laps.filter((ms) => Number.isFinite(ms)) : []
    // 60米跑 passes and 60米障碍跑 does not: one to five digits have to stand directly before 米跑.
    const known = typeof project === 'string' && /^\d{1,5}米跑$/.test(project)
    return known && times.length > 0 ? { laps: times, project, cid: cid ?? '', at: Number(at) } : undefined
  } catch {
    return undefined
  }
}
