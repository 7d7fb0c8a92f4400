import { asMap, asText, parseJson } from '../../../../kit/plain-data.ts'
import { readState, type TimerAction, type TimerState } from '../timer/state.ts'
import type { TimerSnapshot } from '../timer/timer.ts'

/** What a timing was started for. A lap and a result carry it along. */
export interface TimingOrigin {
  label: string
  /** Names the page and the project; each page compares it with its own. */
  key: string
  /** The teacher and school that started it, and the team in the training application. */
  owner: string
  /** The computer pairing under which it was started; empty on pages without the hub. */
  formContext: string
  businessContext: string
}

/** The one open timing, as it is stored. */
export interface StopwatchRecord extends TimingOrigin {
  /** Address of the page that started it. */
  origin: string
  roundId: string
  laps: StopwatchLap[]
  /** How often it went on after a pause. */
  resumes: number
  timer: TimerState
}

export interface StopwatchLap extends TimingOrigin {
  kind: 'lap'
  ms: number
  at: number
  resumed: boolean
  needsReview: boolean
  meta: { lane: number } | null
}

export interface StopwatchResult extends TimingOrigin {
  kind: 'stop'
  ms: number
  at: number
  roundId: string
  resumed: boolean
  needsReview: boolean
  laps: StopwatchLap[]
}

/** While the teacher's own timing is open, pages keep class, project and mode. A foreign one only takes the stopwatch. */
export type StopwatchState = OpenTiming | ForeignTiming

/** The teacher's own timing, running or paused. */
export interface OpenTiming extends StopwatchRecord, TimerSnapshot {
  foreignScope?: never
  actions: readonly TimerAction[]
}

/** A timing that this page must neither show nor change. */
export interface ForeignTiming {
  foreignScope: true
  /** From an older version that recorded no owner. */
  unowned: boolean
  /** The teacher's own, but of another team, of a class, or started with another computer. */
  detached: boolean
  running: false
}

/** The teacher's own open timing, wherever it was started; nothing without one. */
export const ownTiming = (state: StopwatchState | null): OpenTiming | undefined =>
  state && !state.foreignScope ? state : undefined

/** The stored record, also from versions that kept no timer in it; nothing when the text is none. */
export function readRecord(text: string | null, now: number): StopwatchRecord | undefined {
  const stored = readObject(text)
  if (!stored) return undefined
  const { laps, timer } = stored
  return {
    label: asText(stored['label']),
    key: asText(stored['key']),
    owner: asText(stored['owner']),
    formContext: asText(stored['formContext']),
    origin: asText(stored['origin']),
    businessContext: asText(stored['businessContext']),
    roundId: asText(stored['roundId']),
    laps: Array.isArray(laps) ? (laps as StopwatchLap[]) : [],
    resumes: Number(stored['resumes']) || 0,
    timer: typeof timer === 'object' && timer ? readState(timer) : earlierTimer(stored, now),
  }
}

export function readResult(text: string | null): StopwatchResult | undefined {
  const stored = readObject(text)
  return stored?.['kind'] === 'stop' ? (stored as unknown as StopwatchResult) : undefined
}

/** What the timer showed when a lap was taken or the end came. */
interface Moment {
  ms: number
  at: number
  needsReview: boolean
}

export function lapOf(
  record: StopwatchRecord,
  { ms, at, needsReview }: Moment,
  meta: StopwatchLap['meta'],
): StopwatchLap {
  return {
    kind: 'lap',
    ms,
    at: ownMoment(at, record.laps),
    ...originOf(record),
    resumed: record.resumes > 0,
    needsReview,
    meta,
  }
}

/** A timing never ends before its last lap, however long ago the end was asked for. */
export function resultOf(record: StopwatchRecord, { ms, at, needsReview }: Moment): StopwatchResult {
  return {
    kind: 'stop',
    ms: Math.max(ms, record.laps.at(-1)?.ms ?? 0),
    at,
    ...originOf(record),
    roundId: record.roundId,
    resumed: record.resumes > 0,
    needsReview,
    laps: [...record.laps],
  }
}

/** Two thumbs can land within one millisecond, and lists tell laps apart by their wall time. */
function ownMoment(at: number, laps: readonly StopwatchLap[]): number {
  let moment = at
  while (laps.some((lap) => lap.at === moment)) moment++
  return moment
}

function originOf({ label, key, owner, formContext, businessContext }: TimingOrigin): TimingOrigin {
  return { label, key, owner, formContext, businessContext }
}

function earlierTimer(stored: Record<string, unknown>, now: number): TimerState {
  const timer = readState({
    elapsedMs: Number(stored['elapsedMs']),
    running: stored['running'] === true,
    actions: stored['actions'] as TimerAction[],
    checkpointWallMs: Number(stored['lastWall'] || stored['startedAt'] || now),
  })
  return stored['clockWarning'] ? { ...timer, needsReview: true, reviewReasons: ['legacyWallClock'] } : timer
}

function readObject(text: string | null): Record<string, unknown> | undefined {
  return asMap(parseJson(text))
}
