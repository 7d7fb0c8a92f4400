/*
 * Parses a pasted roster and words the question that precedes its import. Each line is split into
 * tokens, and a guess about the first two decides whether the line brings its own class or takes
 * that of the batch. Since the guess can be wrong, the question repeats the first rows for the
 * coach to check.
 */
import type { NewAthlete } from '../../../../api/endpoints/athletes.ts'
import { DEFAULT_INITIAL_SCORE } from '../../../../catalogue/sports.ts'
import type { BatchPrefs } from '../sitting.ts'

type Known = Pick<NewAthlete, 'name' | 'className'>

/**
 * Counted in string length:「初一1班」has 4 and just fits.
 */
const LONGEST_CLASS = 4
const NAMES_SHOWN = 3

/** One athlete a line: a name and perhaps a score, with a short class name in front where there is one. */
export function parseRoster(text: string, { event, className }: BatchPrefs): NewAthlete[] {
  return text.split(/[\r\n]/).flatMap((line) => {
    const tokens = line.split(/[\s,，]+/).filter(Boolean)
    // The batch class is put in front when the line has none, so both cases are read by position.
    // Tokens after the score are dropped.
    const [ownClass = '', name, score = ''] = beginsWithClass(tokens) ? tokens : [className.trim(), ...tokens]
    if (!name) return []
    // Uses `||`, so an unreadable score and a 0 both give the event's default, or 0 if the event
    // has none.
    const initialScore = numberAtStart(score) || (DEFAULT_INITIAL_SCORE[event] ?? 0)
    return { className: ownClass, name, event, initialScore, status: 'active' as const }
  })
}

/** Shows how the first lines were understood, and that namesakes are not merged. */
export function importQuestion(rows: readonly Known[], listed: readonly Known[]): string {
  const names = rows
    .slice(0, NAMES_SHOWN)
    .map(({ name, className }) => (className ? `${name}（${className}）` : name))
  const more = rows.length > NAMES_SHOWN ? ` 等 ${rows.length} 人` : ''
  const known = new Set(listed.map(identityOf))
  const twins = rows.filter((row) => known.has(identityOf(row))).length
  return [
    `共识别 ${rows.length} 名学生：${names.join('、')}${more}。`,
    ...(twins > 0 ? [`其中 ${twins} 人与现有名单同名同班（不会合并，导入后会成为另一个人）。`] : []),
    '班级/成绩如识别有误请先取消修正。',
  ].join('\n')
}

/**
 * JSON keeps the two parts apart: plain joining would make "ab" with "c" equal to "a" with "bc".
 */
const identityOf = ({ name, className }: Known) => JSON.stringify([name, className])

function beginsWithClass([first = '', second]: readonly string[]): boolean {
  const couldBeClass = first.length <= LONGEST_CLASS && !/^\d+(\.\d+)?$/.test(first)
  // A number in second place means that the first token is a name, as in「甲乙 13.5」. The comparison
  // is with undefined, so that「甲乙 0」is read the same way.
  return couldBeClass && second !== undefined && numberAtStart(second) === undefined
}

function numberAtStart(token: string): number | undefined {
  // `parseFloat` reads the number in front and ignores the rest, so「13.5秒」gives 13.5.
  const value = Number.parseFloat(token)
  return Number.isFinite(value) ? value : undefined
}
