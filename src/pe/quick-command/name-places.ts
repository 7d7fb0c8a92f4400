import type { KnownNames } from './called.ts'
import { calledSo, SAME_CHARACTERS } from './names.ts'
import type { NameMatcher, QuickRosterEntry } from './roster.ts'

export interface Span {
  from: number
  to: number
}

/** Where a name stands in a text. */
export interface Place extends Span {
  /** Nobody for a name that isn't on the roster, such as 王浩然 where only 李浩然 is known. */
  students: QuickRosterEntry[]
  /** Not only heard. */
  isWritten: boolean
}

/** Unknown students have names of three characters, or four, in any school. */
const USUAL_LENGTHS = [3, 4]

/** Wherever a name may stand: the last two characters of one, or what is written or sounds like a whole one. */
export function placesIn(text: string, known: KnownNames, matcher?: NameMatcher): Place[] {
  const { called, byLength, given, givenLengths, isFamilyName } = known
  const lengths = new Set([...USUAL_LENGTHS, ...byLength.keys()])
  const places: Place[] = []
  for (let from = 0; from < text.length; from++) {
    for (const length of givenLengths) {
      const to = from + length
      const students = given.get(text.slice(from, to))
      // Without a matcher only whole names mean somebody.
      if (students) places.push({ from, to, students: matcher ? students : [], isWritten: true })
    }
    if (!isFamilyName(text.charAt(from)) && !isFamilyName(text.slice(from, from + 2))) continue

    for (const length of lengths) {
      const to = from + length
      const name = text.slice(from, to)
      if (name.length < length || /\s/.test(name)) continue
      const hits = calledSo(name, byLength.get(length) ?? [], matcher)
      // Behind a family name the last two characters of a name make a whole one, whether it is on the roster or not.
      const isName = givenLengths.some(
        (end) => isFamilyName(name.slice(0, -end)) && given.has(name.slice(-end)),
      )
      if (!hits.length && !isName) continue
      // 王浩 is not meant by 王浩涵.
      const last = /^\S(?=\s|$)/.exec(text.slice(to))?.[0]
      if (length === 2 && last && called.some((other) => other.name.endsWith(last))) continue
      const isWritten = isName || name === text.trim() || hits[0]?.score === SAME_CHARACTERS
      places.push({ from, to, students: hits.map(({ student }) => student), isWritten })
    }
  }
  return places
}

/** Of names that share characters the longest is meant. One that is only heard hides none: either may be meant. */
export function meantOf(places: readonly Place[]): Place[] {
  const weightOf = ({ from, to, isWritten }: Place) => 2 * (to - from) + Number(isWritten)
  const hides = (other: Place, place: Place) =>
    other.isWritten && meet(other, place) && weightOf(other) > weightOf(place)
  return places.filter((place) => !places.some((other) => hides(other, place)))
}

export function isListed({ students }: Place): boolean {
  return students.length > 0
}

export function meet(one: Span, other: Span): boolean {
  return one.from < other.to && other.from < one.to
}

export function holds(one: Span, other: Span): boolean {
  return one.from <= other.from && one.to >= other.to
}
