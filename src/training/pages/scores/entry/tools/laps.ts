import { batch, signal } from '@preact/signals'
import { listOf, parseJson } from '../../../../../kit/plain-data.ts'
import { todayStrUtc8 } from '../../../../catalogue/utc8-dates.ts'
import { WATCHDOG_MS, withWatchdog } from '../../../../page-kit/navigation/watchdog.ts'
import type { RecordHandoff } from '../../../../records/handoff.ts'
import { stopwatchScore } from '../../../../records/stopwatch-round.ts'
import { cnDateDisplay } from '../../record-date.ts'
import type { Entry } from '../session.ts'
import { type ClassroomLapRow, countUnassigned, fillFromLaps, packLapRows, readLapRows } from './lap-rows.ts'

/** One opening of the stopwatch. Its laps are shown, or for checking those of another session of the day. */
export interface LapOverlayContext {
  handoff: RecordHandoff
  sessionId: string
  draftKey: string
  /** The sessions that have laps waiting for the same team, day and item. */
  otherSessionIds: readonly string[]
}

export type Laps = ReturnType<typeof createLaps>

/** The training session that the page's scores belong to. */
export function recordToolSessionId({ services, place }: Entry): string {
  const active = services.navigation.readActiveTrainingSession()
  const fits = active?.teamId === place.teamId && active['date'] === place.date
  return fits ? active.id : `local-${place.date}-${place.teamId ?? 'team'}`
}

/** Fails in words for the coach on an earlier day's page: today's heat would be booked there. */
export function assertNewTiming({ services, place: { date } }: Entry): void {
  if (date < todayStrUtc8(services.env.clock.now()))
    throw new Error(`这里是${cnDateDisplay(date)}的成绩；把日期改成今天，再计时`)
}

/** What the names of lists of finishes begin with, among the drafts. */
export const LAPS = 'stopwatch:'

const lapsKey = ({ services, place, draft }: Entry, sessionId: string) =>
  services.navigation.trainingScopedKey(
    'draft',
    `${LAPS}${JSON.stringify([place.teamId, sessionId, place.date, draft.definition])}`,
  )

/** The sessions that have laps waiting for the team, day and item of this entry. */
export function sessionsWithLaps(entry: Entry): string[] {
  const { vault, navigation } = entry.services
  const prefix = navigation.trainingScopedKey('draft', LAPS)
  if (!prefix || !vault.trainingStorageReady()) return []
  return vault.trainingStorage.keys().flatMap((key) => {
    const [, id] = listOf(key.startsWith(prefix) && parseJson(key.slice(prefix.length)))
    return typeof id === 'string' && key === lapsKey(entry, id) ? id : []
  })
}

/**
 * Finishes of the classroom stopwatch on their way into the draft. They are in the vault from the moment of the tap.
 * `onNoneLeft` runs when the coach closes them and none of the session waits any more.
 */
export function createLaps(entry: Entry, onNoneLeft: (session: RecordHandoff) => void) {
  const { services, place, draft, roster, saving } = entry
  const { env, store, vault, overlays } = services
  const context = signal<LapOverlayContext>()
  const rows = signal<readonly ClassroomLapRow[]>([])
  const error = signal('')
  const busy = signal(false)

  const flush = () => withWatchdog(env.clock, vault.flushTrainingStorage(), WATCHDOG_MS, '冲线保存超时')
  const write = ({ draftKey }: LapOverlayContext) =>
    vault.trainingStorage.setItems({ [draftKey]: packLapRows(rows.peek()) })

  function currentContext(): LapOverlayContext | undefined {
    const shown = context.peek()
    const holds = place.current() && store.currentTeamId.peek() === place.teamId
    return holds && shown?.handoff.sessionId === recordToolSessionId(entry) ? shown : undefined
  }

  /** Fails in words for the coach when the laps cannot be read. */
  function show(handoff: RecordHandoff, sessionId = handoff.sessionId): void {
    const draftKey = lapsKey(entry, sessionId)
    if (!draftKey || !vault.trainingStorageReady())
      throw new Error('秒表记录区尚未就绪，请核对教师账号后重试')
    const otherSessionIds = sessionsWithLaps(entry).filter((id) => id !== sessionId)
    const stored = readLapRows(vault.trainingStorage.getItem(draftKey))
    batch(() => {
      context.value = { handoff, sessionId, draftKey, otherSessionIds }
      rows.value = stored
      error.value = ''
    })
  }

  function hide(): void {
    context.value = undefined
  }

  function close({ handoff, sessionId }: LapOverlayContext): void {
    if (rows.peek().length === 0) onNoneLeft({ ...handoff, sessionId })
    hide()
  }

  function change(next: readonly ClassroomLapRow[]): void {
    const shown = currentContext()
    if (!shown) return
    rows.value = next
    try {
      write(shown)
      error.value = ''
    } catch {
      error.value = '冲线尚未保存在本机，请留在页面并重试返回或回填'
    }
  }

  async function operate(
    whenFailed: string,
    work: (shown: LapOverlayContext) => Promise<void>,
  ): Promise<void> {
    const shown = currentContext()
    if (!shown || busy.peek()) return
    busy.value = true
    try {
      await work(shown)
    } catch {
      error.value = whenFailed
    } finally {
      busy.value = false
    }
  }

  async function backFill(shown: LapOverlayContext): Promise<void> {
    if (draft.pasteMode.peek() || saving.busy.peek() || !draft.loaded.peek()) {
      return overlays.toast('请先完成当前提交或切回逐行录入，再回填冲线')
    }
    const listedIds = roster.visible.peek().map(({ id }) => id)
    const { inputs, remaining, filled } = fillFromLaps(rows.peek(), draft.inputs.peek(), listedIds)
    if (filled === 0) return overlays.toast('没有可回填的空白成绩行，冲线已保留。请先归属队员或处理已有成绩')
    // One write: whenever the app is closed, a lap is either still in the list or already in the draft.
    draft.saveDraft({ inputs }, { [shown.draftKey]: packLapRows(remaining) })
    draft.edit({ inputs })
    rows.value = remaining
    await flush()
    if (currentContext() !== shown) return
    if (remaining.length > 0) overlays.toast(`已回填 ${filled} 条，剩余 ${remaining.length} 条冲线已保留`)
    else overlays.toast(`已回填 ${filled} 条成绩`, 'success')
    close(shown)
  }

  /** For a lap pressed by mistake. Nobody can repeat a finish, so it asks. */
  async function drop(lapId: string): Promise<void> {
    const shown = currentContext()
    const { ms = 0 } = rows.peek().find((row) => row.lapId === lapId) ?? {}
    const content = `${stopwatchScore(ms).toFixed(2)} s 是多按的计次？删掉后不能恢复。`
    const agreed = await overlays.confirm({ title: '删掉这条成绩', content, confirmText: '删掉', bad: true })
    if (agreed && !busy.peek() && currentContext() === shown)
      change(rows.peek().filter((row) => row.lapId !== lapId))
  }

  async function leave(shown: LapOverlayContext): Promise<void> {
    write(shown)
    await flush()
    if (currentContext() !== shown) return
    const left = rows.peek().length
    const unassigned = countUnassigned(rows.peek())
    if (unassigned > 0) overlays.toast(`还有 ${unassigned} 条待归属计时未回填，已保留，可下次继续归属。`)
    else if (left > 0) overlays.toast(`还有 ${left} 条冲线未回填，下次可继续处理。`)
    close(shown)
  }

  return {
    context,
    rows,
    error,
    busy,
    show,
    hide,
    drop,
    addLap(ms: number, lapId: string): void {
      if (!rows.peek().some((row) => row.lapId === lapId))
        change([...rows.peek(), { lapId, ms, athleteId: null }])
    },
    assign(lapId: string, athleteId: string): void {
      if (!busy.peek()) change(rows.peek().map((row) => (row.lapId === lapId ? { ...row, athleteId } : row)))
    },
    backFill: () => operate('本机保存尚未确认，请保留当前页面并核对后重试', backFill),
    leave: () => operate('冲线尚未保存在本机，请重试返回', leave),
    checkSession: (sessionId: string) =>
      operate('原冲线记录尚未核对，请重试', async (shown) => {
        write(shown)
        await flush()
        if (currentContext() === shown) show(shown.handoff, sessionId)
      }),
  }
}
