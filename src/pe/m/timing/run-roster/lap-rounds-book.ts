import type { Env } from '../../../../kit/env/env.ts'
import { fieldsOf, parseJson } from '../../../../kit/plain-data.ts'
import { isSameDay, roundTime, type TimerLapRound } from './lap-rounds.ts'

/** The lap rounds of the whole phone. */
export interface LapRoundBook {
  /** In the order in which they were begun, with what could not be stored yet. */
  rounds(): readonly TimerLapRound[]
  /** Notes a round in memory; `save` stores it. Times are never lost to a full phone while the page is open. */
  note(round: TimerLapRound): void
  save(): boolean
  /** Changes or removes rounds, or leaves everything as it is when that can't be stored. */
  change(rounds: readonly (TimerLapRound | { id: string; gone: true })[]): boolean
  /** The last attempt to store something failed. */
  failed(): boolean
}

const KEY = 'pe-m-training-laps-v2'
const KEPT_MS = 30 * 86_400_000

/**
 * Pages that are open side by side each write only the rounds that they have changed, over whatever the
 * others have stored by then.
 */
export function createLapRoundBook({ local, clock }: Pick<Env, 'local' | 'clock'>): LapRoundBook {
  const changes = new Map<string, TimerLapRound | undefined>()
  let stored = readRounds(local.get(KEY))
  let failed = false

  function rounds(): TimerLapRound[] {
    const added = [...changes].filter(([id]) => !stored.some((round) => round.id === id))
    const kept = stored.map((round) => (changes.has(round.id) ? changes.get(round.id) : round))
    return [...kept, ...added.map(([, round]) => round)].filter((round) => round !== undefined)
  }

  function write(): boolean {
    stored = readRounds(local.get(KEY))
    const now = clock.now()
    const all = rounds()
    const last = all.at(-1)
    const kept = all.filter((round) => round === last || now - roundTime(round) <= KEPT_MS)
    const activeId = last && isSameDay(roundTime(last), now) ? last.id : null
    const text = JSON.stringify({ version: 1, activeId, rounds: kept })
    try {
      local.withRoom(() => local.set(KEY, text))
      if (local.get(KEY) !== text) return false
    } catch {
      return false
    }
    stored = kept
    return true
  }

  function save(): boolean {
    failed = !write()
    if (!failed) changes.clear()
    return !failed
  }

  return {
    rounds,
    note: (round) => void changes.set(round.id, round),
    save,
    change(wanted) {
      const before = new Map(changes)
      for (const round of wanted) changes.set(round.id, 'gone' in round ? undefined : round)
      if (save()) return true
      changes.clear()
      for (const [id, round] of before) changes.set(id, round)
      return false
    },
    failed: () => failed,
  }
}

function readRounds(text: string | null): TimerLapRound[] {
  const { version, rounds } = fieldsOf(parseJson(text))
  return version === 1 && Array.isArray(rounds) ? (rounds as TimerLapRound[]) : []
}
