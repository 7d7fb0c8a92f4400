import type { ScoreTextRow, SmartEntryPerson } from './parse.ts'
import { readValue } from './value.ts'

/** A page's own word on a value. An `issue` stops the line; everything else goes back to the page with it. */
export interface ScoreVerdict {
  issue?: string | undefined
  /** Shown for the line, such as the points it earns. */
  preview?: string | undefined
  /** Takes the place of the value. */
  value?: string | undefined
}

export type Validate<Person, Verdict> = (value: string, person: Person) => Verdict | undefined

/** What became of one row: nothing (left out or taken), an issue, or a student with a value. */
export type ScoreTextCheck<
  Person extends SmartEntryPerson,
  Verdict extends ScoreVerdict,
> = Partial<Verdict> & {
  issue?: string | undefined
  person?: Person
  value?: string | undefined
}

/** Checks the rows against the students, the unit and the page's own rules; one result a row, in their order. */
export function checkRows<Person extends SmartEntryPerson, Verdict extends ScoreVerdict = ScoreVerdict>(
  rows: readonly ScoreTextRow[],
  roster: readonly Person[],
  unit: string | undefined,
  validate?: Validate<Person, Verdict>,
): ScoreTextCheck<Person, Verdict>[] {
  const uses = new Map<string, number>()
  for (const row of rows) {
    if (row.key && !row.skip && !row.done) uses.set(row.key, (uses.get(row.key) ?? 0) + 1)
  }

  function check(row: ScoreTextRow) {
    if (row.skip || row.done) return {}
    const [person, namesake] = row.key ? roster.filter(({ key }) => key === row.key) : []
    if (!person || namesake) {
      return { issue: row.candidates.length > 1 ? '重名或同音，请选人' : '请核对学生' }
    }
    if (person.blocked) return { issue: person.blocked }
    if ((uses.get(row.key) ?? 0) > 1) return { issue: '同一学生重复，请取消多余行' }
    if (person.existing) return { issue: `已有 ${person.existing}，请在原记录更正` }
    const { value, issue } = readValue(row.raw, unit)
    if (issue !== undefined) return { issue }
    return { person, value, ...validate?.(value, person) }
  }

  return rows.map((row) => check(row) as ScoreTextCheck<Person, Verdict>)
}
