import { mapsIn, trimmed } from '../../kit/plain-data.ts'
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

/** What the names of a roster are made of. */
export interface NameIndex {
  /** The students by the length of their names. */
  byLength: Map<number, QuickRosterEntry[]>
  familyNames: Set<string>
  /** The students by the last two characters of a longer name. */
  givenNames: Map<string, QuickRosterEntry[]>
  lastCharacters: Set<string>
}

export function indexNames(roster: readonly QuickRosterEntry[] | undefined): NameIndex {
  // Unknown students have names of three characters, or four, in any school.
  const byLength = new Map<number, QuickRosterEntry[]>([3, 4].map((length) => [length, []]))
  const familyNames = new Set(FAMILY_NAMES)
  const givenNames = new Map<string, QuickRosterEntry[]>()
  const lastCharacters = new Set<string>()
  for (const entry of mapsIn(roster)) {
    const name = trimmed(entry.name)
    if (!name) continue
    // A dot inside a name is rarely said.
    for (const length of new Set([name.length, name.replace('·', '').length])) add(byLength, length, entry)
    if (name.length > 2) add(givenNames, name.slice(-2), entry)
    familyNames.add(name.slice(0, name.length > 3 ? 2 : 1))
    lastCharacters.add(name.slice(-1))
  }
  return { byLength, familyNames, givenNames, lastCharacters }
}

/** Wherever a name may stand: the last two characters of one, or what is written or sounds like a whole one. */
export function placesIn(text: string, index: NameIndex, matcher?: NameMatcher): Place[] {
  const { byLength, familyNames, givenNames, lastCharacters } = index
  const places: Place[] = []
  for (let from = 0; from < text.length; from++) {
    const called = givenNames.get(text.slice(from, from + 2))
    // Without a matcher only whole names mean somebody.
    if (called) places.push({ from, to: from + 2, students: matcher ? called : [], isWritten: true })
    if (!familyNames.has(text.charAt(from)) && !familyNames.has(text.slice(from, from + 2))) continue

    for (const [length, students] of byLength) {
      const to = from + length
      const name = text.slice(from, to)
      if (name.length < length || /\s/.test(name)) continue
      const hits = calledSo(name, students, matcher)
      // Behind a family name the last two characters of a name make a whole one, whether it is on the roster or not.
      const isName = familyNames.has(name.slice(0, -2)) && givenNames.has(name.slice(-2))
      if (!hits.length && !isName) continue
      // 王浩 is not meant by 王浩涵.
      const last = /^\S(?=\s|$)/.exec(text.slice(to))?.[0]
      if (length === 2 && last && lastCharacters.has(last)) continue
      const isWritten = isName || name === text.trim() || hits[0]?.score === SAME_CHARACTERS
      places.push({ from, to, students: hits.map(({ student }) => student), isWritten })
    }
  }
  return places
}

/** Of names that share characters the longest is meant, but what is only heard never hides what is written. */
export function meantOf(places: readonly Place[]): Place[] {
  const lengthOf = ({ from, to }: Span) => to - from
  const ranked = [...places].sort(
    (one, other) => lengthOf(other) - lengthOf(one) || Number(other.isWritten) - Number(one.isWritten),
  )
  const meant: Place[] = []
  for (const place of ranked) {
    const isHidden = meant.some(
      (other) =>
        meet(other, place) &&
        (other.isWritten === place.isWritten ? lengthOf(other) > lengthOf(place) : other.isWritten),
    )
    if (!isHidden) meant.push(place)
  }
  return meant.sort((one, other) => one.from - other.from)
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

function add<Key>(lists: Map<Key, QuickRosterEntry[]>, key: Key, entry: QuickRosterEntry): void {
  const list = lists.get(key)
  if (list) list.push(entry)
  else lists.set(key, [entry])
}
