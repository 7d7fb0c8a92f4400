/*
 * Opens the stopwatch, the counter, the tool pages and smart entry for one score entry, and draws
 * the overlays of the first two. `pick` writes a handoff of the place and its roster before it
 * opens anything. Stopwatch and counter show by a signal that `ToolOverlays` reads, while the
 * sheet lives outside this tree and is closed by an abort signal.
 */
import type { Signal } from '@preact/signals'
import { useLayoutEffect, useRef } from 'preact/hooks'
import { failureText } from '../../../../../kit/text/failure-text.ts'
import { PE_SCORE_TEXT_UI } from '../../../../../pe/m/score-entry/text/ui.tsx'
import { EVENT_SPORT } from '../../../../catalogue/sports.ts'
import { ifStorageAllows } from '../../../../identity/app-storage.ts'
import { makeRecordHandoff, RECORD_HANDOFF_KEY, type RecordHandoff } from '../../../../records/handoff.ts'
import { usePageHide } from '../../../../runtime/page/life.ts'
import type { FieldTool } from '../../../../widgets/field-tools.ts'
import type { Entry } from '../session.ts'
import type { EntryView } from '../use-entry.ts'
import { Counter, type Counts, typedCounts } from './counter.tsx'
import { LapOverlay } from './lap-overlay.tsx'
import { assertNewTiming, type Laps, recordToolSessionId, sessionsWithLaps } from './laps.ts'
import { scoreSheetOptions, whyNoScoreSheet } from './score-sheet.ts'

/** Other ways to fill the rows than typing. Whatever is open closes with its entry. */
export interface FieldTools {
  laps: Laps
  /** The quick counter's, while it is open. */
  counts: Signal<Counts | undefined>
  /** The stopwatch may be opened for the finishes of another session of the day. */
  pick(tool: Pick<FieldTool, 'id'>, sessionId?: string): void
  openScoreSheet(): void
}

const TOOL_PAGES = { shotchart: '/packages/shotchart/index', interval: '/packages/intervalTimer/index' }

export function useFieldTools(
  { entry, laps, counts }: Pick<EntryView, 'entry' | 'laps' | 'counts'>,
  onTextTaken: () => void,
): FieldTools {
  const { overlays, navigation } = entry.services
  const sheet = useRef<AbortController | undefined>(undefined)
  const closeSheet = () => sheet.current?.abort()

  // The effect does nothing but return its cleanup, so the sheet closes when the entry or the
  // draft's context changes, and on unmount.
  useLayoutEffect(() => closeSheet, [entry, entry.draft.context.value])
  usePageHide((cause) => {
    // A glance away keeps sheet and counter open; any other cause closes both.
    if (cause === 'glance') return
    closeSheet()
    counts.value = undefined
  })

  function pick({ id }: Pick<FieldTool, 'id'>, sessionId?: string): void {
    if (!entry.place.current() || laps.busy.peek()) return
    try {
      // `assertNewTiming` is asked only when no session has laps. If it throws, the catch shows
      // why, and neither the handoff nor the stopwatch follows.
      if (id === 'stopwatch' && sessionsWithLaps(entry).length === 0) assertNewTiming(entry)
      const handoff = handOff(entry)
      if (id === 'stopwatch') laps.show(handoff, sessionId)
      else if (id === 'counter') counts.value = typedCounts(entry)
      else void navigation.navigateTraining(TOOL_PAGES[id])
    } catch (error) {
      overlays.toast(failureText(error, '原冲线记录读取失败，请重试'))
    }
  }

  function openScoreSheet(): void {
    const refusal = whyNoScoreSheet(entry)
    if (refusal) {
      overlays.toast(refusal)
      return
    }
    closeSheet()
    // An aborted controller stays aborted, so each opening needs a new one.
    sheet.current = new AbortController()
    PE_SCORE_TEXT_UI.open({ ...scoreSheetOptions(entry, onTextTaken), signal: sheet.current.signal })
  }

  return { laps, counts, pick, openScoreSheet }
}

export function ToolOverlays({ entry, tools: { laps, counts } }: { entry: Entry; tools: FieldTools }) {
  // With both signals set, the laps cover the counter. Reading them here redraws the overlays
  // without the whole workspace.
  const context = laps.context.value
  if (context) return <LapOverlay entry={entry} laps={laps} context={context} />
  return counts.value ? <Counter entry={entry} shown={counts} /> : null
}

function handOff(entry: Entry): RecordHandoff {
  const { store, identity } = entry.services
  const { schoolId, teamId, group, item } = entry.place
  // The sport is the current team's; when that is missing or empty it follows the event group, and
  // failing that it is 'track'.
  const handoff = makeRecordHandoff({
    schoolId,
    teamId,
    sessionId: recordToolSessionId(entry),
    sport: store.currentTeam.peek()?.sport || (EVENT_SPORT[group] ?? 'track'),
    event: item.key,
    rosterIds: store.teamMemberIds.peek(),
  })
  // The stopwatch is given the returned handoff directly and does not wait for this stored copy.
  ifStorageAllows(() => identity.appStorage.set(RECORD_HANDOFF_KEY, handoff))
  return handoff
}
