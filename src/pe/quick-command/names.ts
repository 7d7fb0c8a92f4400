import { mapsIn, trimmed } from '../../kit/plain-data.ts'
import type { NameMatcher, QuickRosterEntry } from './roster.ts'

export type StudentResolution =
  | { status: 'ok'; student: QuickRosterEntry }
  | { status: 'ambiguous'; candidates: QuickRosterEntry[] }
  | { status: 'none' }

type Roster = readonly QuickRosterEntry[] | undefined

interface Hit {
  student: QuickRosterEntry
  score: number
}

const SAME_CHARACTERS = 100
const SAME_SOUND = 90
/** The weakest hit that may write a record: initials and near sounds never do. */
const PART_OF_NAME = 88

/** The one student whom a name means. Nobody is guessed: equally good hits are all given back. */
export function resolveStudent(token: string, roster: Roster, matcher?: NameMatcher): StudentResolution {
  return bestOf(hitsFor(trimmed(token), roster, matcher))
}

/** Whom a text begins with, and the words after that name. Several share the name when `found` is ambiguous. */
export interface NamedFirst {
  found: Exclude<StudentResolution, { status: 'none' }>
  rest: string
}

/** The student whose name a text begins with, and the words after it; null when there is none, or several. */
export function splitStudent(
  mixed: string,
  roster: Roster,
  matcher?: NameMatcher,
): { student: QuickRosterEntry; rest: string } | null {
  const first = namedFirst(mixed, roster, matcher)
  return first?.found.status === 'ok' ? { student: first.found.student, rest: first.rest } : null
}

/**
 * The longest whole name wins, so that 张三丰 is never 张三 with a 丰 left over. A part of a name counts only as
 * its end (浩宇 for 王浩宇) or when nothing follows: 王浩然 is not 王浩宇 either.
 */
export function namedFirst(mixed: string, roster: Roster, matcher?: NameMatcher): NamedFirst | undefined {
  const characters = [...trimmed(mixed)]
  const cuts = characters.map((_, dropped) => {
    const end = characters.length - dropped
    const head = characters.slice(0, end).join('')
    return { head, rest: characters.slice(end).join(''), hits: hitsFor(head, roster, matcher) }
  })

  for (const { head, rest, hits } of cuts) {
    const found = bestOf(hits.filter((hit) => isWholeName(head, hit)))
    if (found.status !== 'none') return { found, rest }
  }
  for (const { head, rest, hits } of cuts) {
    const found = bestOf(hits.filter(({ student }) => trimmed(student.name).includes(head)))
    if (found.status === 'ok' && (!rest || trimmed(found.student.name).endsWith(head))) return { found, rest }
  }
  return undefined
}

/** Whether the words after one name go on with another: 甲和乙, 甲、乙 or 甲乙. */
export function goesOnWithName(rest: string, roster: Roster, matcher?: NameMatcher): boolean {
  const joined = rest.replace(/^[和与、]/, '')
  if (mapsIn(roster).some(({ name }) => trimmed(name) && joined.startsWith(trimmed(name)))) return true
  // Without a word between them, 认真 would be whoever sounds like it.
  return joined !== rest && namedFirst(joined, roster, matcher) !== undefined
}

/** What a text says beside the students in it, whose names may hold any word and be heard in other characters. */
export function besideNames(text: string, roster: Roster, matcher?: NameMatcher): string {
  const named = mapsIn(roster).filter(({ name }) => trimmed(name))
  if (named.some(({ name }) => trimmed(name).includes(text))) return ''
  const found = resolveStudent(text, named, matcher)
  const heard = found.status === 'ok' ? [found.student] : found.status === 'ambiguous' ? found.candidates : []
  const meant = [...heard, ...named.filter(({ name }) => text.includes(trimmed(name)))]
  const isNamed = (piece: string) =>
    meant.some(({ name }) => trimmed(name).includes(piece)) ||
    hitsFor(piece, meant, matcher).some((hit) => isWholeName(piece, hit))

  let rest = text
  for (let length = text.length; length >= 2; length--) {
    for (let at = 0; at + length <= rest.length; at++) {
      const piece = rest.slice(at, at + length)
      if (isNamed(piece)) rest = rest.replace(piece, ' ')
    }
  }
  return rest
}

/** The matcher also finds a name inside a longer text. Only one of the same length, or one spelt out, is all of it. */
function isWholeName(head: string, { student, score }: Hit): boolean {
  return score >= SAME_SOUND && (trimmed(student.name).length === head.length || /^[a-z]+$/i.test(head))
}

function hitsFor(token: string, roster: Roster, matcher: NameMatcher | undefined): Hit[] {
  if (!token) return []
  const named = mapsIn(roster).filter((entry) => trimmed(entry.name))
  if (!matcher) {
    return named
      .filter((entry) => trimmed(entry.name) === token)
      .map((student) => ({ student, score: SAME_CHARACTERS }))
  }
  return mapsIn(matcher(token, named)?.hits)
    .flatMap(({ student, score }) => (student ? [{ student, score: Number(score) }] : []))
    .filter(({ score }) => score >= PART_OF_NAME)
}

function bestOf(hits: readonly Hit[]): StudentResolution {
  const top = Math.max(...hits.map(({ score }) => score))
  const candidates = hits.filter(({ score }) => score === top).map(({ student }) => student)
  const [student, rival] = candidates
  if (!student) return { status: 'none' }
  return rival ? { status: 'ambiguous', candidates } : { status: 'ok', student }
}
