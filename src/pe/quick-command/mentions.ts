import { trimmed } from '../../kit/plain-data.ts'
import { knownNames, withoutSpace } from './called.ts'
import { holds, isListed, meantOf, meet, type Place, placesIn, type Span } from './name-places.ts'
import { onlyOne, resolveLoneName, type StudentResolution } from './names.ts'
import type { NameMatcher, QuickRosterEntry } from './roster.ts'
import { NAME, OTHER_DAY, SURROUNDINGS } from './surroundings.ts'

type Roster = readonly QuickRosterEntry[] | undefined

/** Whom a text speaks of. */
export interface Mentions {
  /** Everybody who may be meant. */
  found: StudentResolution
  /** Whom the name that comes first means, and the words around it. */
  first: StudentResolution
  before: string
  rest: string
  /** The text with `NAME` for each student, and spaces for the surroundings. */
  beside: string
}

/** The student whose name a text begins with, and the words after it; null when there is none, or several. */
export function splitStudent(
  mixed: string,
  roster: Roster,
  matcher?: NameMatcher,
): { student: QuickRosterEntry; rest: string } | null {
  const text = trimmed(mixed)
  const lone = resolveLoneName(withoutSpace(text), knownNames(roster), matcher)
  if (lone.status === 'ok') return { student: lone.student, rest: '' }
  const { first, rest, beside } = mentionsIn(text, roster, matcher)
  return first.status === 'ok' && beside.startsWith(NAME) ? { student: first.student, rest } : null
}

/** `daysCount` where another day would change what is booked. */
export function mentionsIn(text: string, roster: Roster, matcher?: NameMatcher, daysCount = false): Mentions {
  const known = knownNames(roster)
  const written = placesIn(text, known)
  const settled = without(SURROUNDINGS, text, ({ from }) =>
    // 陈晨跑得快 is no morning run.
    written.some((name) => name.from <= from && from < name.to),
  )
  const isName = (word: Span) => {
    const names = written.filter((name) => holds(name, word))
    // Beside another name 国庆 is the holiday, not 李国庆.
    return names.some(isListed) || (names.length > 0 && written.every((name) => meet(name, word)))
  }
  const searched = daysCount ? without(OTHER_DAY, settled, isName) : settled
  const places = meantOf(placesIn(searched, known, matcher))
  const [start] = places
  if (!start) {
    const lone = searched.trim()
    const found = resolveLoneName(lone, known, matcher)
    const beside = found.status === 'none' ? settled : settled.replace(lone, NAME)
    return { found, first: found, before: text.slice(0, text.indexOf(lone)), rest: '', beside }
  }
  return {
    found: everybodyAt(places),
    first: everybodyAt(places.filter((place) => meet(place, start))),
    before: text.slice(0, start.from),
    rest: text.slice(start.to),
    beside: marked(settled, places, start),
  }
}

function marked(text: string, places: readonly Place[], start: Place): string {
  // Places are counted in code units.
  const characters = text.split('')
  for (const place of places) {
    // Whoever is named again is no other student.
    const isAgain =
      place !== start && isListed(place) && place.students.every((one) => start.students.includes(one))
    if (characters[place.from]) characters[place.from] = isAgain ? ' ' : NAME
    characters.fill('', place.from + 1, place.to)
  }
  return characters.join('')
}

/** Nobody where one of the names is on no roster. */
function everybodyAt(places: readonly Place[]): StudentResolution {
  return onlyOne(places.every(isListed) ? [...new Set(places.flatMap(({ students }) => students))] : [])
}

/** Leaves spaces in place of such words, so that all others keep their places. */
function without(words: RegExp, text: string, isName: (word: Span) => boolean): string {
  return text.replace(words, (word, from: number) =>
    isName({ from, to: from + word.length }) ? word : ' '.repeat(word.length),
  )
}
