import { mapsIn, trimmed } from '../../kit/plain-data.ts'
import type { NameMatcher, QuickRosterEntry } from './roster.ts'

export type StudentResolution =
  | { status: 'ok'; student: QuickRosterEntry }
  | { status: 'ambiguous'; candidates: QuickRosterEntry[] }
  | { status: 'none' }

interface Hit {
  student: QuickRosterEntry
  score: number
}

export const SAME_CHARACTERS = 100
const SAME_SOUND = 90
/** The weakest hit that may write a record: initials and near sounds never do. */
const PART_OF_NAME = 88

/** The one student whom a name means. Nobody is guessed: equally good hits are all given back. */
export function resolveStudent(
  token: string,
  roster: readonly QuickRosterEntry[] | undefined,
  matcher?: NameMatcher,
): StudentResolution {
  return onlyOne(bestHits(trimmed(token), roster, matcher, PART_OF_NAME).map(({ student }) => student))
}

/** Whom a text means that holds nothing but a name, which may be cut short or spelt in Latin letters. */
export function resolveLoneName(
  text: string,
  roster: readonly QuickRosterEntry[] | undefined,
  matcher?: NameMatcher,
): StudentResolution {
  const students = mapsIn(roster)
  // In a longer text the matcher would find a name among other words.
  const asLong = students.filter(({ name }) => trimmed(name).length === text.length || /^[a-z]+$/i.test(text))
  const whole = calledSo(text, asLong, matcher).map(({ student }) => student)
  if (whole.length > 0) return onlyOne(whole)
  return resolveStudent(
    text,
    students.filter(({ name }) => trimmed(name).includes(text)),
    matcher,
  )
}

/** The students whose whole name is written or sounds like this one of the same length. */
export function calledSo(name: string, roster: readonly QuickRosterEntry[], matcher?: NameMatcher): Hit[] {
  return bestHits(name, roster, matcher, SAME_SOUND)
}

function bestHits(
  token: string,
  roster: readonly QuickRosterEntry[] | undefined,
  matcher: NameMatcher | undefined,
  weakest: number,
): Hit[] {
  const named = mapsIn(roster).filter(({ name }) => trimmed(name))
  if (!token || !named.length) return []
  if (!matcher) {
    return named
      .filter(({ name }) => trimmed(name) === token)
      .map((student) => ({ student, score: SAME_CHARACTERS }))
  }
  const hits = mapsIn(matcher(token, named)?.hits)
    .flatMap(({ student, score }) => (student ? [{ student, score: Number(score) }] : []))
    .filter(({ score }) => score >= weakest)
  const top = Math.max(...hits.map(({ score }) => score))
  return hits.filter(({ score }) => score === top)
}

export function onlyOne(candidates: QuickRosterEntry[]): StudentResolution {
  const [student, rival] = candidates
  if (!student) return { status: 'none' }
  return rival ? { status: 'ambiguous', candidates } : { status: 'ok', student }
}
