import { mapsIn, trimmed } from '../../kit/plain-data.ts'
import { FAMILY_NAMES } from './family-names.ts'
import { type QuickRosterEntry, uidOf } from './roster.ts'

/** A student under one of the names that may be said. */
export interface Called extends QuickRosterEntry {
  /** As the roster has the student. */
  entry: QuickRosterEntry
  /** With its figure, star or bracket, which has no sound: 李静， would sound like 李静2, who is called 李静 as well. */
  isMarked: boolean
}

/** What the students of a roster may be called. */
export interface KnownNames {
  readonly called: readonly Called[]
  readonly byLength: ReadonlyMap<number, readonly Called[]>
  /** The last two characters of longer names, each with all who may be called so. */
  readonly given: ReadonlyMap<string, QuickRosterEntry[]>
  /** In code units: a rare character has two. */
  readonly givenLengths: readonly number[]
  isFamilyName(characters: string): boolean
}

const DOTS = /[·•・．.]/g
/** 古丽娜尔·阿不都 is called 古丽娜尔, and 李静（转） or 李静2 is called 李静. */
const BEHIND_THE_CORE = /[·•・．.(（[【*＊\dA-Za-z].*/
const MARK = /[(（[【*＊\dA-Za-z]/
const EVERYWHERE = new Set(FAMILY_NAMES)

export function knownNames(roster: readonly QuickRosterEntry[] | undefined): KnownNames {
  const called: Called[] = []
  const byLength = new Map<number, Called[]>()
  const given = new Map<string, QuickRosterEntry[]>()
  const familyNames = new Set<string>()
  for (const entry of mapsIn(roster)) {
    const names = namesOf(entry)
    for (const name of names) {
      const one = { student_uid: uidOf(entry), name, entry, isMarked: names.length > 1 && MARK.test(name) }
      called.push(one)
      addTo(byLength, name.length, one)
    }
    const characters = [...(names.at(-1) ?? '')]
    if (!characters.length) continue
    familyNames.add(characters.slice(0, characters.length > 3 ? 2 : 1).join(''))
    if (characters.length > 2) addTo(given, characters.slice(-2).join(''), entry)
  }
  return {
    called,
    byLength,
    given,
    givenLengths: [...new Set([...given.keys()].map(({ length }) => length))],
    isFamilyName: (characters) => EVERYWHERE.has(characters) || familyNames.has(characters),
  }
}

/** The whole name first, then without its dots, which are rarely said, and last its core. */
export function namesOf({ name }: QuickRosterEntry): string[] {
  const whole = withoutSpace(name)
  const core = whole.replace(BEHIND_THE_CORE, '')
  if (core === whole) return whole ? [whole] : []
  return [...new Set([whole, whole.replace(DOTS, ''), core.length > 1 ? core : whole])]
}

/** Many lists write 刘  佳, so that all names are as wide. */
export function withoutSpace(text: unknown): string {
  return trimmed(text).replace(/\s/g, '')
}

function addTo<Key, Value>(groups: Map<Key, Value[]>, key: Key, value: Value): void {
  const group = groups.get(key)
  if (group) group.push(value)
  else groups.set(key, [value])
}
