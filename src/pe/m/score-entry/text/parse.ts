import { fold, NUMERALS, readSpoken } from './numbers.ts'

/** A student whom a page offers for entry. A page may add members of its own; they come back untouched. */
export interface SmartEntryPerson {
  /** Stable in the page; a student without a key can never be chosen. */
  key: string
  name: string
  number?: string | undefined
  /** Shown after the name: class, sex. */
  detail?: string | undefined
  /** The value that is already recorded; it is corrected where it stands, never entered again. */
  existing?: string | undefined
  /** Why this student cannot get a result now. */
  blocked?: string | undefined
}

/** One line of the text: who is meant, and which value. */
export interface ScoreTextRow {
  /** The student number, when the line names one. */
  number?: string
  label: string
  raw: string
  /** The student, when there is no doubt; else empty. */
  key: string
  /** Everybody whom the line could mean. */
  candidates: readonly string[]
  original: string
  /** The teacher leaves the line out. */
  skip?: boolean
  /** The page has taken the line. */
  done?: boolean
}

/** All ways to read a name in pinyin; none for a name with an unknown character. */
export type NameVariants = (name: string) => readonly string[]

const SEPARATORS = ',，、;；。\\r\\n'
const NAME = '[\\u3400-\\u9fff·]{2,8}'
const NUMBER = '\\d+\\s*号'
const UNIT = '(?:次|个|秒|厘米|米|分|毫升|千克|公斤|下|(?:cm|kg|ml|m|s)(?![a-z]))'

const COMMA_BEFORE_VALUE = new RegExp(
  `(^|[${SEPARATORS}])\\s*(${NAME}|${NUMBER})[,，]\\s*(?=[+-]?\\d+(?!\\d|\\s*号))`,
  'g',
)
const BLANK_BEFORE_UNIT = new RegExp(`(\\d)[^\\S\\r\\n]+(?=${UNIT})`, 'gi')
const BLANK_AFTER_VALUE = new RegExp(`(\\d${UNIT}?)\\s+(?=${NUMBER}|(?!号)[^\\d\\s${SEPARATORS}])`, 'gi')
const SPLIT = new RegExp(`[${SEPARATORS}]+`)

const NUMBERED_LINE = new RegExp(`^(?:学号\\s*)?([\\d${NUMERALS}]+)\\s*号\\s*:?\\s*(.*)$`)
const VALUE_START = new RegExp(`^[\\d+.${NUMERALS}-]`)

/** Reads typed, pasted or dictated text into one row a line. A name is tied to a student only beyond doubt. */
export function parseScores(
  text: string,
  roster: readonly SmartEntryPerson[],
  variants: NameVariants | null,
): ScoreTextRow[] {
  const students = roster.map((person) => ({ person, sounds: variants?.(person.name) ?? [] }))

  function read(line: string): ScoreTextRow {
    const named = nameAndValue(line, roster)
    const sounds = named.number === undefined && named.label ? (variants?.(named.label) ?? []) : []
    const candidates = students.filter(({ person, sounds: own }) =>
      named.number === undefined
        ? person.name === named.label || own.some((sound) => sound && sounds.includes(sound))
        : /^\d+$/.test(named.number) && plainNumber(person.number ?? '') === plainNumber(named.number),
    )
    const only = candidates.length === 1 ? candidates[0]?.person : undefined
    const certain = named.number !== undefined || (sounds.length > 0 && only?.name === named.label)
    return {
      ...named,
      key: only && certain ? only.key : '',
      candidates: candidates.map(({ person }) => person.key),
      original: line,
    }
  }

  return oneLineEach(text, roster).map(read)
}

function oneLineEach(text: string, roster: readonly SmartEntryPerson[]): string[] {
  const isName = (rest: string) => roster.some(({ name }) => name && rest.startsWith(name))
  return fold(text)
    .replace(COMMA_BEFORE_VALUE, '$1$2 ')
    .replace(BLANK_BEFORE_UNIT, (blank: string, digit: string, at: number, whole: string) =>
      // 米强 and 次仁 begin like a unit, and are the next student.
      isName(whole.slice(at + blank.length)) ? blank : digit,
    )
    .replace(BLANK_AFTER_VALUE, '$1\n')
    .split(SPLIT)
    .map(fold)
    .filter(Boolean)
}

function nameAndValue(
  line: string,
  roster: readonly SmartEntryPerson[],
): Pick<ScoreTextRow, 'number' | 'label' | 'raw'> {
  const numbered = NUMBERED_LINE.exec(line)
  if (numbered) {
    const [, number = '', rest = ''] = numbered
    return { number: readSpoken(number), label: `${number}号`, raw: readSpoken(rest) }
  }
  const known = roster.reduce(
    (longest, { name }) => (name.length > longest.length && line.startsWith(name) ? name : longest),
    '',
  )
  if (known) {
    const rest = line.slice(known.length).replace(/^\s*:?\s*/, '')
    if (!rest || VALUE_START.test(rest)) return { label: known, raw: readSpoken(rest) }
  }
  const [, label = '', rest = ''] = /^([^\d\s:+.-]*)\s*:?\s*(.*)$/.exec(line) ?? []
  return { label, raw: readSpoken(rest) }
}

/** 007 and 7 are one student number. */
function plainNumber(number: string): string {
  return fold(number).replace(/^0+(?=\d)/, '')
}
