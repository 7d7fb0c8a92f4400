import { textOf } from '../../kit/plain-data.ts'
import { keyOf, type Participant } from './participants.ts'

/** Gives 0 up to, but not including, 1. */
export type Chance = () => number

/** One of them; nothing when there are none. */
export function oneOf<T>(candidates: readonly T[], chance: Chance): T | undefined {
  return candidates[Math.min(candidates.length - 1, Math.floor(chance() * candidates.length))]
}

/** A copy in another order. */
export function shuffle<T>(list: readonly T[], chance: Chance = Math.random): T[] {
  const copy = [...list]
  for (let last = copy.length - 1; last > 0; last--) {
    const other = Math.floor(chance() * (last + 1))
    ;[copy[last], copy[other]] = [copy[other] as T, copy[last] as T]
  }
  return copy
}

/** Dealt like cards: sizes differ by one at most, and the larger groups come first. */
export function groups<T>(participants: readonly T[], wanted: number | string, chance?: Chance): T[][] {
  const count = Number(wanted)
  if (!Number.isInteger(count) || count < 2 || count > 20 || count > participants.length) {
    throw new Error('组数须为 2 至 20，且不超过人数')
  }
  const dealt = shuffle(participants, chance)
  return Array.from({ length: count }, (_, group) => dealt.filter((_, at) => at % count === group))
}

/** Somebody whose key is not in the round yet; null when the round is over. */
export function pick<T extends Participant>(
  participants: readonly T[],
  round: readonly string[] = [],
  chance: Chance = Math.random,
): T | null {
  const waiting = participants.filter((participant) => !round.includes(keyOf(participant)))
  return oneOf(waiting, chance) ?? null
}

/** One of the activities that the teacher has listed. */
export function draw(lines: readonly unknown[], chance: Chance = Math.random): string {
  const activities = lines.map((line) => textOf(line).trim()).filter(Boolean)
  const fits = activities.length <= 60 && activities.every(({ length }) => length <= 80)
  const drawn = fits && oneOf(activities, chance)
  if (!drawn) throw new Error('请填写 1 至 60 项运动内容')
  return drawn
}
