/*
 * Finds the same student in two batches and measures how the totals moved. Matching runs in two
 * rounds over a shared set of later records that are still free, and a record leaves the set once
 * it is paired, so it cannot serve two students. The pairs can then go to the delta step, which
 * writes scores and grades onto them in place and returns a grade matrix with the list and summary
 * of changes.
 */
import { groupBy } from '../../../kit/group-by.ts'
import { listOf, textOf } from '../../../kit/plain-data.ts'
import { type GradeWord, SCHEMES } from '../items.ts'
import type { FitnessTotal } from '../record.ts'
import { countOf, meanOf, movementOf, shareOf } from './figures.ts'
import { type AnalysisRecord, GRADE_WORDS, isGradeWord, type Records } from './record.ts'
import { type AskedScheme, analysisSchemeOf, analysisTotalPending } from './totals.ts'

/** One student in an earlier and a later batch. `computeCohortDelta` writes the optional members. */
export interface CohortPair {
  from: AnalysisRecord
  to: AnalysisRecord
  method: 'uid' | 'name'
  gradeFrom?: string | null
  gradeTo?: string | null
  scoreFrom?: number | null
  scoreTo?: number | null
  delta?: number | null
}

/** Pairs the students of two batches: by student number, and those left over by name. */
export function matchCohorts(earlier: Records, later: Records) {
  const free = new Set(listOf(later))
  const byUid = groupBy(free, uidKeyOf)
  // Records without a number all share the key ''. Left in, they would be paired with one another
  // as if they were one student.
  byUid.delete('')
  const pairs: CohortPair[] = []
  const paired = (from: AnalysisRecord, to: AnalysisRecord | undefined, method: CohortPair['method']) => {
    if (!to) return false
    free.delete(to)
    pairs.push({ from, to, method })
    return true
  }
  // The filters do the pairing as they run and keep whoever is left over. The first goes through
  // the whole batch before the second starts, so a namesake cannot take a record that another
  // student's number claims.
  const unmatchedFrom = listOf(earlier)
    .filter((from) => !paired(from, byUid.get(uidKeyOf(from))?.shift(), 'uid'))
    .filter((from) => !paired(from, namesakeOf(from, [...free]), 'name'))
  return {
    pairs,
    unmatchedFrom,
    unmatchedTo: [...free],
    matchRate: shareOf(pairs.length, listOf(earlier).length),
  }
}

function uidKeyOf({ student_uid }: AnalysisRecord): string {
  // 'G2021 0345' and '20210345' give the same key.
  return textOf(student_uid).replace(/^g/i, '').replace(/\s/g, '')
}

function namesakeOf({ match, gender, class_no }: AnalysisRecord, others: readonly AnalysisRecord[]) {
  // A sex missing on either side rules nobody out, but a record without a name finds no namesake.
  const candidates = others.filter(
    (other) =>
      match?.name &&
      other.match?.name === match.name &&
      (!gender || !other.gender || gender === other.gender),
  )
  // The same class number decides between namesakes; otherwise the first in the later batch is
  // taken. The null check keeps two missing class numbers from passing as equal.
  return candidates.find((other) => class_no != null && other.class_no === class_no) ?? candidates[0]
}

/** How totals changed over the pairs, each of which is given its own scores, grades and change. */
export function computeCohortDelta(given: Records<CohortPair>, scheme?: AskedScheme) {
  const pairs = listOf(given)
  const matrix = byGrade(() => byGrade(() => 0))
  let graded = 0
  for (const pair of pairs) {
    const { score: scoreFrom = null, grade: gradeFrom = null } = totalIn(pair.from, scheme)
    const { score: scoreTo = null, grade: gradeTo = null } = totalIn(pair.to, scheme)
    // Only null stops the subtraction: a total of 0 is a score, and a change of 0 stays in the
    // mean.
    const delta = scoreFrom === null || scoreTo === null ? null : scoreTo - scoreFrom
    // The caller's own pairs are changed, so a second call with another scheme overwrites the
    // first one's values.
    Object.assign(pair, { gradeFrom, gradeTo, scoreFrom, scoreTo, delta })
    // A pair without two grade words stays out of the matrix, though its change still counts in
    // `deltas`.
    if (!isGradeWord(gradeFrom) || !isGradeWord(gradeTo)) continue
    // Rows are the earlier grade, columns the later: 良 to 优 adds one to matrix.良.优.
    matrix[gradeFrom][gradeTo] += 1
    graded += 1
  }
  const deltas = pairs.flatMap(({ delta }) => delta ?? [])
  return {
    order: [...GRADE_WORDS],
    matrix,
    graded,
    pendingFrom: countOf(pairs, ({ gradeFrom, gradeTo }) => !gradeFrom && gradeTo),
    pendingTo: countOf(pairs, ({ gradeFrom, gradeTo }) => gradeFrom && !gradeTo),
    deltas,
    avgDelta: meanOf(deltas),
    ...movementOf(deltas),
  }
}

/** Unless a scheme is named, stored totals are read as they stand. */
function totalIn(record: AnalysisRecord, asked: AskedScheme): FitnessTotal {
  // The empty total makes score and grade null, so the student counts as pending and not by the
  // stored figure.
  if (asked && SCHEMES.includes(asked) && analysisTotalPending(record, asked)) return {}
  return record.total?.[analysisSchemeOf(record, asked)] ?? {}
}

/**
 * `make` is called once per grade, so every matrix row has its own counters. One shared row would
 * count each pair under all four earlier grades.
 */
function byGrade<T>(make: () => T): Record<GradeWord, T> {
  return { 优: make(), 良: make(), 及: make(), 不及: make() }
}
