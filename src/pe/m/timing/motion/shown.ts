export type MotionKind = 'timer' | 'groups' | 'medal' | 'star' | 'court' | 'drill'

export type MotionView = 'top' | 'angle' | 'side'

export interface CourtPlayer {
  /** The place in the list when missing. */
  id?: string | number
  /** Across and along the court, 0 to 1. */
  x: number
  y: number
  /** `ball`, or anything else for a player. */
  kind?: string
  team?: number
  label?: string
}

export interface ZoneStat {
  zone: number
  att: number
  made: number
}

export interface MotionOptions {
  kind?: MotionKind
  groups?: readonly { count: number }[]
  players?: readonly CourtPlayer[]
  /** `football`, or anything else for basketball. */
  sport?: string
}

export interface Stages {
  index: number
  total: number
}

/** What the page has handed to a scene. It is kept from the first moment, also while the scene still loads. */
export interface Shown {
  elapsedMs: number
  /** When that time was true, on the monotonic clock. */
  since: number
  running: boolean
  progress: number | null
  stages: Stages
  view: MotionView
  drill: { action: string; phase: number }
  players: readonly CourtPlayer[]
  zones?: { stats: readonly ZoneStat[]; selected: number | undefined }
}

const MOST_STAGES = 60
const TURN_MS = 60_000

export function shownAtFirst({ kind, players }: MotionOptions): Shown {
  return {
    elapsedMs: 0,
    since: 0,
    running: false,
    progress: null,
    stages: { index: 0, total: 0 },
    view: kind === 'court' || kind === 'groups' ? 'angle' : 'top',
    drill: { action: 'march', phase: 0 },
    players: Array.isArray(players) ? players : [],
  }
}

export const within = (value: number, most: number) => Math.min(most, Math.max(0, value))

export function stagesOf(index: number, total: number): Stages {
  const count = (value: number, most: number) => (Number.isInteger(value) ? within(value, most) : 0)
  const marks = count(total, MOST_STAGES)
  return { index: count(index, marks), total: marks }
}

export function viewOf(view: string, kind: MotionKind): MotionView {
  return view === 'angle' || (view === 'side' && kind === 'drill') ? view : 'top'
}

export const wholeSeconds = (ms: number) => Math.floor(ms / 1000)

/** How far the hand stands clockwise from the top, in turns. `calm`: the teacher wants reduced motion. */
export function handTurns(
  { elapsedMs, since, running, progress }: Shown,
  now: number,
  calm: boolean,
): number {
  if (progress !== null) return 1 - progress
  const runningMs = calm ? wholeSeconds(elapsedMs) * 1000 : elapsedMs + now - since
  return ((running ? runningMs : elapsedMs) % TURN_MS) / TURN_MS
}
