import { attempt } from '../../../../kit/attempt.ts'
import type { Env, Stop } from '../../../../kit/env/env.ts'
import type { WatchTeacherContext } from '../../hub/account/teacher-context.ts'
import { errorFlags } from '../../hub/hub-error.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import type { ScoreListRecord } from '../list/score-list.tsx'
import type { ScoreListSummary } from '../list/summary.ts'
import {
  countScores,
  filterLabels,
  isScoreFilter,
  mergeScores,
  type RosterStudent,
  type ScoreFilter,
  type ScoreReadbackContext,
  selectScores,
} from './merge.ts'
import type { ComputerScoreRow } from './merge-text.ts'
import { type ComputerScores, readScores } from './read.ts'

export interface ScoreReadbackOptions {
  hub: Pick<MHub, 'getScores' | 'token' | 'draftScope' | 'connection'>
  watchTeacher: WatchTeacherContext
  /** What the page works on; a function is asked whenever it matters. */
  context: ScoreReadbackContext | (() => ScoreReadbackContext)
  /** The phone's own records for this context. */
  records?: ((query: ScoreReadbackContext) => readonly ScoreListRecord[]) | undefined
  /** Whether a student without a record still needs one; unless given, everybody does. */
  eligible?: ((student: RosterStudent, query: ScoreReadbackContext) => boolean) | undefined
  summary?:
    | ((records: readonly ScoreListRecord[], query: ScoreReadbackContext) => ScoreListSummary)
    | undefined
  /** Told the computer's rows after each read, and null when those told before do not count any more. */
  onRows?: ((rows: ComputerScoreRow[] | null, query: ScoreReadbackContext) => void) | undefined
  onFilter?:
    | ((filter: ScoreFilter, selected: readonly ScoreListRecord[], query: ScoreReadbackContext) => void)
    | undefined
  /** False: reads only when asked to. */
  auto?: boolean | undefined
}

export interface ScoreReadbackHandle {
  /** Reads again now; what fails stands in the panel. */
  refresh(): Promise<void>
  /** After the page has turned to another class, batch or project. */
  update(context?: ScoreReadbackOptions['context']): void
  /** After the phone's own records have changed; nothing is read. */
  repaint(): void
  destroy(): void
  setFilter(key: string): void
  filter(): ScoreFilter
}

/** What stands in the panel. */
export interface ReadbackView {
  /** Nothing more will be read: the page has to be opened again. */
  ended: boolean
  project: string
  /** Missing when nothing can be listed. */
  list?: ReadbackList | undefined
  notes: readonly string[]
}

export interface ReadbackList {
  filter: ScoreFilter
  filters: { filter: ScoreFilter; label: string }[]
  /** Those that the filter selects. */
  records: readonly ScoreListRecord[]
  summary: ScoreListSummary
}

export interface ReadbackScreen {
  draw(view: ReadbackView): void
  /** The panel still stands in the page. */
  present(): boolean
}

const REFRESH_MS = 30_000
const RECEIPTS_REST_MS = 25_000

const LOADING = '正在读取当前项目的电脑成绩…'
const NO_COMPUTER = '连接电脑后可查看电脑上的成绩；手机里已记下的成绩仍可继续登记。'
const SWITCHED = '教师账号、学校或电脑连接已切换，请重新打开页面读取成绩。'
const PARTIAL = '只显示了部分成绩，请到电脑查看完整成绩。'
const STALE = '上方是上次读取的结果，可能已过期；请刷新核对。'

/** A read that succeeded, and what it was made for. */
interface LastRead extends ComputerScores {
  query: ScoreReadbackContext
  stale: boolean
}

/**
 * Shows what the computer holds of the page's project beside what still waits on the phone. It only reads. A
 * computer that cannot be read never looks like a project without scores.
 */
export function createReadback(
  env: Pick<Env, 'page' | 'clock'>,
  options: ScoreReadbackOptions,
  screen: ReadbackScreen,
): ScoreReadbackHandle {
  const { hub, auto = true } = options
  let context = options.context
  let scope = ''
  let filter: ScoreFilter = 'all'
  let last: LastRead | undefined
  let note = LOADING
  let ended = false
  /** Number of the newest read: all others are not wanted any more. */
  let newest = 0
  let mode = hub.connection().mode
  let receiptsAt = Number.NEGATIVE_INFINITY
  let stopTimer: Stop = () => {}

  const query = () => (typeof context === 'function' ? context() : context)
  const tellRows = (rows: ComputerScoreRow[] | null, about = query()) =>
    attempt(() => options.onRows?.(rows, about))

  const teacher = options.watchTeacher({ gone: () => end(SWITCHED) })
  let pairing = pairingOf(hub)

  /** False when nothing may be read or shown; a page that is being checked is not judged. */
  function isOpen(): boolean {
    if (ended || !screen.present()) return false
    const now = teacher.state() === 'same' ? pairingOf(hub) : undefined
    pairing ??= now
    if (now === undefined || now === pairing) return true
    end(SWITCHED)
    return false
  }

  function end(reason?: string): void {
    if (ended) return
    ended = true
    forget()
    for (const stop of stops) stop()
    if (!reason) return
    tellRows(null)
    screen.draw({ ended, project: '', notes: [reason] })
  }

  /** Drops the last read, and what is still on its way. */
  function forget(): void {
    stopTimer()
    last = undefined
    newest++
  }

  /** Turns to the page's present class, batch and project. */
  function follow(): void {
    const now = scopeOf(query())
    if (now === scope) return
    scope = now
    filter = 'all'
    forget()
    tellRows(null)
    paint(LOADING)
  }

  function paint(message: string): void {
    note = message
    const about = last?.query ?? query()
    screen.draw({
      ended,
      project: about.project && (about.projectLabel || about.project),
      list: last || options.records ? listFor(about) : undefined,
      notes: [last?.partial ? PARTIAL : last?.stale ? STALE : '', note].filter(Boolean),
    })
  }

  function listFor(about: ScoreReadbackContext): ReadbackList {
    const { records, eligible, summary, onFilter } = options
    const own = attempt(() => records?.(about))
    const complete = !!last && !last.partial && !last.stale
    const scores = mergeScores(about, Array.isArray(own) ? own : [], last?.rows ?? [], {
      complete,
      eligible: (student) => !eligible || attempt(() => eligible(student, about)) === true,
    })
    const selected = selectScores(scores, filter)
    attempt(() => onFilter?.(filter, selected, about))
    return {
      filter,
      filters: filterLabels(scores, complete),
      records: selected,
      summary: attempt(() => summary?.(scores.merged, about)) ?? countScores(scores),
    }
  }

  async function refresh(): Promise<void> {
    if (ended) return
    stopTimer()
    const mine = ++newest
    if (!(await teacher.same()) || mine !== newest || !isOpen()) return
    follow()
    const obstacle = obstacleTo(query(), hub)
    if (!obstacle) return read()
    forget()
    tellRows(null)
    paint(obstacle)
  }

  async function read(): Promise<void> {
    const mine = ++newest
    const about = query()
    const isWanted = async () =>
      (await teacher.same()) && mine === newest && isOpen() && scopeOf(query()) === scope
    const readOnce = () => readScores(hub, about, isWanted)
    if (!last && note !== LOADING) paint(LOADING)
    try {
      const scores = await readOnce().catch(async (failure) => {
        const hasChanged = errorFlags(failure).code === 'SCORES_REVISION_CHANGED'
        if (hasChanged && (await isWanted())) return readOnce()
        throw failure
      })
      if (!scores) return
      last = { ...scores, query: about, stale: false }
      paint('')
      tellRows(scores.rows, about)
    } catch (failure) {
      if (!(await isWanted())) return
      tellRows(null)
      if (last) last = { ...last, stale: true }
      const text = failureText(failure)
      paint(last ? `${text} 上方是上次读取的结果，可能已过期。` : text)
    } finally {
      if (mine === newest && auto && !ended && env.page.visible()) {
        stopTimer = env.clock.after(REFRESH_MS, refresh)
      }
    }
  }

  function onHubEvent(detail: unknown): void {
    if (!isOpen()) return
    const { kind, n } = (detail ?? {}) as { kind?: unknown; n?: unknown }
    const before = mode
    mode = hub.connection().mode
    // The hub tells of its connection also when nothing changed, and a read can make it do so.
    if (kind === 'connection' && mode !== before) void refresh()
    const now = env.clock.monotonic()
    if (kind === 'receipt' && Number(n) > 0 && now - receiptsAt > RECEIPTS_REST_MS) {
      receiptsAt = now
      void refresh()
    }
  }

  const stops: Stop[] = [
    teacher.stop,
    env.page.listen('pe-m-hub', onHubEvent),
    env.page.on('visibilitychange', () => {
      if (env.page.visible()) void refresh()
      else stopTimer()
    }),
    env.page.on('pagehide', ({ restored }) => {
      if (!restored) return end()
      stopTimer()
      newest++
    }),
    env.page.on('pageshow', ({ restored }) => {
      if (restored) void refresh()
    }),
  ]
  paint(LOADING)
  if (auto) void refresh()

  return {
    refresh,
    update(next) {
      context = next ?? context
      if (!isOpen()) return
      follow()
      if (auto) void refresh()
    },
    repaint() {
      if (isOpen()) paint(note)
    },
    destroy: () => end(),
    setFilter(key) {
      if (!isScoreFilter(key) || !isOpen()) return
      filter = key
      paint(last ? note : '暂时读不到电脑成绩；以下是手机保留的本项目记录。')
    },
    filter: () => filter,
  }
}

/** Equal for two contexts of the same class, batch and project. */
export function scopeOf({ domain, classId, batchId, project }: ScoreReadbackContext): string {
  return JSON.stringify([domain, classId, batchId ?? '', project])
}

/** The computer that the page reads from; nothing while the hub cannot tell. */
function pairingOf(hub: ScoreReadbackOptions['hub']): string | undefined {
  return attempt(() => JSON.stringify([hub.token(), hub.draftScope()]))
}

/** What has to happen first; empty when the computer can be asked. */
function obstacleTo(context: ScoreReadbackContext, hub: ScoreReadbackOptions['hub']): string {
  if (context.local || !hub.token() || attempt(hub.draftScope) === 'local') return NO_COMPUTER
  if (!context.classId) return '请先核对并选择班级，再查看电脑已有成绩。'
  return context.project ? '' : '请先选择项目。'
}

function failureText(failure: unknown): string {
  return errorFlags(failure).status === 404
    ? '电脑版本较旧，请更新电脑端；手机仍可登记成绩。'
    : '暂时读不到电脑成绩，请检查连接后重试；手机草稿和待传成绩仍保留。'
}
