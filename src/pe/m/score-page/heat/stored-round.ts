import { fieldsOf, listOf, textOf } from '../../../../kit/plain-data.ts'
import type { Round } from '../../timing/run-roster/round.ts'

/** A round as the drafts of the exam pages keep it; null for one without laps. */
export function storedRound(pid: string, round: Round): object | null {
  if (round.length === 0) return null
  return { pid, laps: round.map(({ seconds }) => seconds), keys: round.map(({ key }) => key) }
}

/** Without laps where it is unclear whose each is. Earlier versions kept the laps that they had sent, and marked them. */
export function readStoredRound(stored: unknown): { pid: string; laps: Round } {
  const { pid, laps, keys, __sent: sent } = fieldsOf(stored)
  const [times, runners] = [listOf(laps), listOf(keys)]
  const all = times.map((seconds, at) => ({ seconds: Number(seconds), key: textOf(runners[at]) }))
  return {
    pid: textOf(pid),
    laps: times.length === runners.length ? all.filter((_, at) => !Object(sent)[at]) : [],
  }
}
