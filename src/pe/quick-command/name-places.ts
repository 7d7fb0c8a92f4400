import { trimmed } from '../../kit/plain-data.ts'
import { FAMILY_NAMES } from './family-names.ts'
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

/** Wherever a name may stand: the last two characters of one, or what is written or sounds like a whole one. */
export function placesIn(
  text: string,
  students: readonly QuickRosterEntry[],
  matcher?: NameMatcher,
): Place[] {
  const names = students.map(({ name }) => trimmed(name))
  const familyNames = new Set([
    ...FAMILY_NAMES,
    ...names.map((name) => name.slice(0, name.length > 3 ? 2 : 1)),
  ])
  // Unknown students have names of three characters, or four, in any school.
  const byLength = [...new Set([3, 4, ...names.flatMap(lengthsOf)])].map((length) => ({
    length,
    asLong: students.filter(({ name }) => lengthsOf(trimmed(name)).includes(length)),
  }))
  const places: Place[] = []
  for (let from = 0; from < text.length; from++) {
    const called = calledShort(text.slice(from, from + 2), students)
    // Without a matcher only whole names mean somebody.
    if (called.length) places.push({ from, to: from + 2, students: matcher ? called : [], isWritten: true })
    if (!familyNames.has(text.charAt(from)) && !familyNames.has(text.slice(from, from + 2))) continue

    for (const { length, asLong } of byLength) {
      const to = from + length
      const name = text.slice(from, to)
      if (name.length < length || /\s/.test(name)) continue
      const hits = calledSo(name, asLong, matcher)
      // Behind a family name the last two characters of a name make a whole one, whether it is on the roster or not.
      const isName = familyNames.has(name.slice(0, -2)) && calledShort(name.slice(-2), students).length > 0
      if (!hits.length && !isName) continue
      // 王浩 is not meant by 王浩涵.
      const last = /^\S(?=\s|$)/.exec(text.slice(to))?.[0]
      if (length === 2 && last && names.some((other) => other.endsWith(last))) continue
      const isWritten = isName || name === text.trim() || hits[0]?.score === SAME_CHARACTERS
      places.push({ from, to, students: hits.map(({ student }) => student), isWritten })
    }
  }
  return places
}

/** The students whose longer name ends so. */
function calledShort(givenName: string, students: readonly QuickRosterEntry[]): QuickRosterEntry[] {
  if (givenName.length < 2) return []
  return students.filter(({ name }) => trimmed(name).length > 2 && trimmed(name).endsWith(givenName))
}

/** A dot inside a name is rarely said. */
function lengthsOf(name: string): number[] {
  return [name.length, name.replace('·', '').length]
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
