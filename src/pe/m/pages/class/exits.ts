import type { Env } from '../../../../kit/env/env.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import type { Say } from '../../recording/messages.ts'
import { pageLink } from '../../score-entry/page-link.ts'
import { createAttendanceReader, type LessonAttendance } from '../../shell/lessons/attendance.ts'
import { type LessonContext, type LessonResolution, withLesson } from '../../shell/lessons/resolution.ts'
import type { Entry } from './entry/entry.ts'
import type { TestBook } from './test/book.ts'
import type { LeftHeat } from './test/left-heats.ts'

/** The ways to what belongs to the test and stands on another page. */
export interface Exits {
  toLesson(page: 'rollcall' | 'points' | 'class-tools'): void
  toReceipt(qid: string): void
  toHeat(left: LeftHeat): void
  /** Who was away, as the lesson's roll call says and the computer has confirmed. */
  attendance(): LessonAttendance | null
}

interface Deps {
  env: Pick<Env, 'local' | 'page'>
  hub: MHub
  lesson: LessonResolution
  book: TestBook
  entry: Entry
  mayRecord(): boolean
  stopwatchOpen(): boolean
  say: Say
  /** Told of the address before it is opened. */
  forward(address: string): void
}

export function createExits(deps: Deps): Exits {
  const { env, hub, lesson, book, entry, mayRecord, stopwatchOpen, say, forward } = deps
  const context = lesson.ok ? lesson.context : undefined
  const attendanceFor = createAttendanceReader(env)
  const linkTo = (page: string, of: LessonContext | undefined, more: Record<string, string> = {}) => {
    const { searchParams } = env.page.address()
    const asked = (name: string) => searchParams.get(name) ?? ''
    const place = { c: asked('c'), cid: asked('cid'), pcid: asked('pcid'), t: hub.navigationToken() }
    return withLesson(pageLink(page, { ...place, ...more }), of)
  }
  const leave = (address: string) => {
    // Whatever stands on the screen and could not be kept would be lost.
    if (!mayRecord() || !book.change(book.test.peek())) return
    forward(address)
    env.page.open(address)
  }
  return {
    attendance: () => attendanceFor(context, hub),
    toReceipt(qid) {
      if (stopwatchOpen()) return say('warn', '请先结束计时再查看回执')
      leave(`${pageLink('connection', { qid, t: hub.navigationToken() })}#records`)
    },
    toLesson(page) {
      if (stopwatchOpen() || book.test.peek().laps.length > 0 || entry.hasUnsaved()) {
        return say('warn', '请先结束计时并保存或清除本轮输入，再去点名、积分或课堂工具')
      }
      leave(linkTo(page, context))
    },
    toHeat: ({ lesson: { context: of }, project }) => leave(linkTo('class', of, { p: project })),
  }
}
