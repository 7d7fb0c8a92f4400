import type { Clock } from '../../../../kit/env/env.ts'
import type { Painter } from './painter.ts'
import {
  type CourtPlayer,
  type MotionKind,
  type Shown,
  stagesOf,
  viewOf,
  wholeSeconds,
  within,
  type ZoneStat,
} from './shown.ts'

/** What a page tells its scene. What is meant for another kind of scene does nothing. */
export interface MotionSetters {
  setTime(elapsedMs: number): void
  setRunning(running: boolean): void
  /** What is left, 0 to 1; with null the hand follows the time again. */
  setProgress(progress: number | null): void
  setStages(index: number, total: number): void
  /** Moves the listed ones of the court's players, and hides the others. */
  setPosePlayers(players: readonly CourtPlayer[]): void
  setDrillPose(action: string, phase: number): void
  /** The one thing that is not kept for later: call it once the scene is ready. */
  setZones(stats: readonly ZoneStat[], selected?: number): void
  /** Starts the entrance animation. */
  play(): void
  setView(view: string): void
}

interface SetterDeps {
  clock: Clock
  kind: MotionKind
  shown: Shown
  /** There only while the scene is ready. */
  painter: () => Painter | undefined
}

export function createSetters({ clock, kind, shown, painter }: SetterDeps): MotionSetters {
  const show = (change: Partial<Shown>) => {
    Object.assign(shown, change)
    painter()?.request()
  }
  return {
    setTime(ms) {
      if (!Number.isFinite(ms)) return
      const time = { elapsedMs: Math.max(0, ms), since: clock.monotonic() }
      const sameSecond = wholeSeconds(time.elapsedMs) === wholeSeconds(shown.elapsedMs)
      if (shown.running && sameSecond && painter()?.isCalm()) Object.assign(shown, time)
      else show(time)
    },
    setRunning: (running) => show({ running, since: clock.monotonic() }),
    setProgress: (progress) =>
      show({ progress: progress !== null && Number.isFinite(progress) ? within(progress, 1) : null }),
    setStages: (index, total) => show({ stages: stagesOf(index, total) }),
    setPosePlayers(players) {
      if (kind === 'court' && Array.isArray(players)) show({ players })
    },
    setDrillPose(action, phase) {
      if (kind === 'drill') show({ drill: { action, phase } })
    },
    setZones(stats, selected) {
      if (kind === 'court' && painter() && Array.isArray(stats)) show({ zones: { stats, selected } })
    },
    play: () => painter()?.play(),
    setView: (view) => show({ view: viewOf(view, kind) }),
  }
}
