import type { ItemKey } from '../../../../fitness/items.ts'
import type { Ladder } from '../../../../fitness/scoring/ladder-score.ts'
import { PE_LOOKUP } from '../../../../fitness/tables/lookup-data.ts'
import type { GradeEntry } from '../../../score-entry/live-grade/board.ts'
import { FITNESS_LINES, fitnessScore, judge, readNumber } from '../../../score-entry/live-grade/judge.ts'
import type { Desk } from '../desk.ts'
import type { FitnessProject } from '../opening/projects.ts'
import type { Pupil } from '../opening/pupils.ts'
import type { ItemWork } from '../work/item.ts'
import { fitnessComputerRows } from './computer-values.ts'

export interface PupilGrade extends GradeEntry {
  /** The value that the phone has recorded, where the grade rests on one. */
  own: number | undefined
}

/** The national table for the student; none where the sex cannot be told. */
export function ladderOf({ gender }: Pupil, grade: number | null, { k }: FitnessProject): Ladder | undefined {
  const text = String(gender)
  const sex = /男|^1$|^m/i.test(text) ? 1 : /女|^2$|^f/i.test(text) ? 2 : undefined
  return sex && grade ? PE_LOOKUP.tables[sex][grade]?.[k as ItemKey] : undefined
}

/** Everybody who has a table, graded by what stands in the draft, was sent, or is on the computer. */
export function pupilGrades(desk: Desk, { sheet, standing }: ItemWork): PupilGrade[] {
  return sheet.eligible.flatMap((pupil) => {
    const rows = ladderOf(pupil, desk.test.grade, sheet.project)
    if (!rows) return []
    const { key, name } = pupil
    const own = standing.rowOf(key)?.raw ?? standing.sent.value.get(key)?.raw
    const [booked] = fitnessComputerRows(desk, sheet, pupil).flatMap((row) => readNumber(row.raw) ?? [])
    const raw = own ?? booked
    const score = raw === undefined ? undefined : fitnessScore(rows, raw)
    return [{ key, name, own, raw, score, judge: judge({ rows, score, raw, lines: FITNESS_LINES }) }]
  })
}

/** The last student whose value on the phone is new or has changed. */
export function newestGrade(before: readonly PupilGrade[], now: readonly PupilGrade[]): string | undefined {
  return now.filter(({ own }, at) => own !== undefined && own !== before[at]?.own).at(-1)?.key
}

export const liveGradeUnit = ({ k }: FitnessProject): string => /_(ms|s|cm|ml)$/.exec(k)?.[1] ?? 'count'
