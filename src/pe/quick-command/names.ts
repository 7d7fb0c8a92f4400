import { mapsIn } from '../../kit/plain-data.ts'
import { type Called, type KnownNames, knownNames, withoutSpace } from './called.ts'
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
  return partlyCalled(withoutSpace(token), knownNames(roster).called, matcher)
}

/** Whom a text means that holds nothing but a name, which may be cut short or spelt in Latin letters. */
export function resolveLoneName(
  text: string,
  { called, byLength }: KnownNames,
  matcher?: NameMatcher,
): StudentResolution {
  // In a longer text the matcher would find a name among other words.
  const asLong = /^[a-z]+$/i.test(text) ? called : (byLength.get(text.length) ?? [])
  const whole = calledSo(text, asLong, matcher).map(({ student }) => student)
  if (whole.length > 0) return onlyOne(whole)
  return partlyCalled(
    text,
    called.filter(({ name }) => name.includes(text)),
    matcher,
  )
}

/** The students whose whole name is written or sounds like this one of the same length. */
export function calledSo(name: string, called: readonly Called[], matcher?: NameMatcher): Hit[] {
  return bestHits(name, called, matcher, SAME_SOUND)
}

function partlyCalled(token: string, called: readonly Called[], matcher?: NameMatcher): StudentResolution {
  return onlyOne(bestHits(token, called, matcher, PART_OF_NAME).map(({ student }) => student))
}

function bestHits(
  token: string,
  called: readonly Called[],
  matcher: NameMatcher | undefined,
  weakest: number,
): Hit[] {
  if (!token || !called.length) return []
  if (!matcher) {
    return called
      .filter(({ name }) => name === token)
      .map(({ entry }) => ({ student: entry, score: SAME_CHARACTERS }))
  }
  const isOnlyHeard = ({ student, score }: { student: Called; score: number }) =>
    score === SAME_SOUND && student.isMarked && asWritten(student.name) !== asWritten(token)
  const hits = mapsIn(matcher(token, called)?.hits)
    .flatMap(({ student, score }) => (student ? [{ student, score: Number(score) }] : []))
    .filter((hit) => hit.score >= weakest && !isOnlyHeard(hit))
    .map(({ student, score }) => ({ student: student.entry, score }))
  const top = Math.max(...hits.map(({ score }) => score))
  return hits.filter(({ score }) => score === top)
}

/** Keyboards differ in the width of brackets and figures. */
function asWritten(name: string): string {
  return name.normalize('NFKC').toLowerCase()
}

/** Whoever was found under two names is still one. */
export function onlyOne(found: readonly QuickRosterEntry[]): StudentResolution {
  const candidates = [...new Set(found)]
  const [student, rival] = candidates
  if (!student) return { status: 'none' }
  return rival ? { status: 'ambiguous', candidates } : { status: 'ok', student }
}
