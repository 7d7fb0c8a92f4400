import { type ReadonlySignal, signal } from '@preact/signals'
import type { Env } from '../../../../kit/env/env.ts'
import {
  isSameDay,
  lapsOf,
  newRoundId,
  type RoundsOnShow,
  roundsOnShow,
  type TimerLapRound,
} from '../../timing/run-roster/lap-rounds.ts'
import { createLapRoundBook } from '../../timing/run-roster/lap-rounds-book.ts'
import { currentOwner } from '../../timing/stopwatch/owner.ts'
import { type OpenTiming, ownTiming, type StopwatchResult } from '../../timing/stopwatch/record.ts'
import type { SharedStopwatch } from '../../timing/stopwatch/shared.ts'
import { leaveHandoff } from '../../timing/timer/handoff.ts'
import { classOf } from './timer-address.ts'

export interface LapsOnShow extends RoundsOnShow {
  /** The stopwatch runs for this page. */
  running: boolean
  /** Laps stand in memory only. */
  unsaved: boolean
}

/** The laps that this page's stopwatch takes, run by run. */
export interface LapRecord {
  readonly shown: ReadonlySignal<LapsOnShow>
  /** Names the run that is about to start; false when no lap of it could be kept. */
  begin(): string | false
  /** To be called whenever the stopwatch has done something. */
  follow(): void
  /** Takes away the laps that the round has here. False: nothing has changed. */
  clear(round: TimerLapRound): boolean
  removeEarlier(): boolean
  /** Leaves the round for the in-class test, as the result of that distance, and ends the paused timing. */
  handOver(round: TimerLapRound, metres: string): boolean
}

interface Deps {
  env: Pick<Env, 'app' | 'bridge' | 'clock' | 'local' | 'page' | 'random' | 'session'>
  stopwatch: Pick<SharedStopwatch, 'lastResult' | 'running' | 'stop'>
  /** The class that the page is open for. */
  source: string
}

/** From an earlier version; it goes with the other old records. */
const FIRST_KEY = 'pe-m-training-laps'

export const stopwatchKey = (source: string) => `training:timer:${source}`

export function createLapRecord({ env, stopwatch, source }: Deps): LapRecord {
  const { clock, local, random, session } = env
  const book = createLapRoundBook(env)
  const owner = () => currentOwner(env, undefined, {}).scope || null
  const shown = signal(look())
  let saving = false

  /** The run on the stopwatch, or today's last one, as long as it is this page's. */
  function timingHere(): OpenTiming | StopwatchResult | undefined {
    const open = stopwatch.running()
    if (open?.foreignScope) return undefined
    const last = open ? null : stopwatch.lastResult()
    const timing = last && isSameDay(last.at, clock.now()) ? last : open
    return timing?.roundId && timing.key === stopwatchKey(source) ? timing : undefined
  }

  function look(): LapsOnShow {
    const timing = timingHere()
    const viewer = { roundId: timing?.roundId, source, owner: owner(), now: clock.now() }
    return {
      ...roundsOnShow(book.rounds(), viewer),
      running: timing !== undefined && 'running' in timing && timing.running,
      unsaved: book.failed(),
    }
  }

  /** The stopwatch has stored its laps already; this copy can wait until they are drawn. */
  function saveSoon(): void {
    if (saving) return
    saving = true
    clock.after(0, () => {
      saving = false
      book.save()
      shown.value = look()
    })
  }

  function follow(): void {
    const timing = timingHere()
    if (timing) {
      const round = book.rounds().find(({ id }) => id === timing.roundId) ?? {
        id: timing.roundId,
        source,
        owner: timing.owner,
        laps: [],
      }
      const laps = lapsOf(timing, round.cleared)
      if (laps.length !== round.laps.length) book.note({ ...round, laps })
      if (laps.length !== round.laps.length || book.failed()) saveSoon()
    }
    shown.value = look()
  }

  function change(...changes: Parameters<typeof book.change>[0]): boolean {
    const done = book.change(changes)
    shown.value = look()
    return done
  }

  /** An open timing would keep the in-class test from changing its item and from timing the next heat. */
  function endPaused(): void {
    const open = ownTiming(stopwatch.running())
    try {
      if (open?.key === stopwatchKey(source) && !open.running) stopwatch.stop()
    } catch {
      // The times are on their way all the same, and the in-class test shows the way back to this timing.
    }
  }

  follow()
  return {
    shown,
    begin() {
      const id = newRoundId(clock.now(), random.fraction())
      return change({ id, source, owner: owner(), laps: [] }) && id
    },
    follow,
    clear(round) {
      const done = change({ ...round, laps: [], cleared: (round.cleared ?? 0) + round.laps.length })
      // Laps that came in under the question stay.
      follow()
      return done
    },
    removeEarlier() {
      const current = shown.value.current?.id
      const old = book.rounds().filter((round) => round.id !== current && round.owner === owner())
      const done = change(...old.map(({ id }) => ({ id, gone: true as const })))
      if (done) local.remove(FIRST_KEY)
      return done
    },
    handOver(round, metres) {
      const project = `${metres}米跑`
      if (!change({ ...round, handed: true, project })) return false
      const laps = round.laps.map(({ ms }) => ms)
      const left = leaveHandoff(session, { laps, project, cid: classOf(round.source).cid, at: clock.now() })
      if (left) endPaused()
      else change(round)
      return left
    },
  }
}
