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

/** A longer text holds more than a name. */
const LONGEST_BARE_NAME = 3

/** Never a part of the name beside them, whatever they sound like with it. */
const AROUND_NAMES = /今天|同学|已经?/g

/** The one student whom a name means. Nobody is guessed: equally good hits are all given back. */
export function resolveStudent(token: string, roster: Roster, matcher?: NameMatcher): StudentResolution {
  return bestOf(hitsFor(trimmed(token), roster, matcher))
}

/**
 * The one student whom a text names among other words: 今天王浩宇, or 王浩宇同学又. The matcher would cut it into twos
 * and threes, and find 王浩 in it. Whole names that stand side by side are all given back.
 */
export function studentIn(text: string, roster: Roster, matcher?: NameMatcher): StudentResolution {
  const said = trimmed(text)
  if (said.length <= LONGEST_BARE_NAME) return resolveStudent(said, roster, matcher)
  const names = wholeNamesIn(said.replace(AROUND_NAMES, ' '), roster, matcher)
  const meant = names.filter((one) => !names.some((other) => takesOver(other, one)))
  const students = new Set(meant.map(({ student }) => student))
  return students.size > 0 ? onlyOne([...students]) : resolveStudent(said, roster, matcher)
}

interface Place extends Hit {
  from: number
  to: number
}

function wholeNamesIn(text: string, roster: Roster, matcher: NameMatcher | undefined): Place[] {
  const places: Place[] = []
  for (const length of new Set(mapsIn(roster).map(({ name }) => trimmed(name).length))) {
    for (let from = 0; from + length <= text.length; from++) {
      const to = from + length
      const piece = text.slice(from, to)
      const hits = hitsFor(piece, roster, matcher).filter((hit) => isWholeName(piece, hit))
      places.push(...hits.map((hit) => ({ ...hit, from, to })))
    }
  }
  return places
}

/** Of two names that share characters the longer around the shorter is meant, else the one that is written so. */
function takesOver(other: Place, one: Place): boolean {
  const holds = (a: Place, b: Place) => a.from <= b.from && a.to >= b.to && a.to - a.from > b.to - b.from
  const meet = other.from < one.to && one.from < other.to
  return holds(other, one) || (meet && other.score > one.score && !holds(one, other))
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

/** Whether the words after one name go on with another student: 甲和乙, 甲乙, 甲加2分，乙 or 甲很好，给乙 before a further word. */
export function goesOnWithName({ found, rest }: NamedFirst, roster: Roster, matcher?: NameMatcher): boolean {
  const meant = found.status === 'ok' ? [found.student] : found.candidates
  const others = mapsIn(roster).filter((entry) => trimmed(entry.name) && !meant.includes(entry))
  const after = (mark: RegExp) =>
    rest
      .split(mark)
      .slice(1)
      .map((words) => words.replace(/^[，,；;。]?给?/, ''))

  const spelt = [rest, ...after(/^[和与、]|[，,；;。]/)]
  if (others.some(({ name }) => spelt.some((words) => words.startsWith(trimmed(name))))) return true
  // Only here a name is expected; elsewhere 认真 would be whoever sounds like it.
  const heard = after(/^[和与、，,]|[加减扣]了?[一二两三四五六七八九十\d]+分/)
  return heard.some((words) => namedFirst(words, others, matcher) !== undefined)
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
  return onlyOne(hits.filter(({ score }) => score === top).map(({ student }) => student))
}

function onlyOne(candidates: QuickRosterEntry[]): StudentResolution {
  const [student, rival] = candidates
  if (!student) return { status: 'none' }
  return rival ? { status: 'ambiguous', candidates } : { status: 'ok', student }
}
