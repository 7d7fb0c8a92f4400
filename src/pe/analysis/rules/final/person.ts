/*
 * Builds the view of one student in a final batch: standing, item rows and advice. An id is first
 * turned into a row index, which then addresses the engine's results and the feed's students
 * alike, so both lists must keep the same order. The rows follow the order of `_items`, and the
 * advice relies on that to find each maximum.
 */
import { entryOf, isBlank, textOf } from '../../../../kit/plain-data.ts'
import { numberOf } from '../../../final/scoring/values.ts'
import { countOf } from '../../../fitness/analysis/figures.ts'
import { toTenth } from '../../../fitness/rounding.ts'
import type { FinalBatchAnalysis } from './analysis.ts'
import { positive } from './item-rows.ts'

export interface FinalPersonRow {
  name: string
  unit: string
  raw: string | number | null
  score: string | number | null
  pending: boolean
}

export interface FinalPersonView {
  uid: string
  name: string
  total: number | null
  level: string
  /** Among the valid totals; equal totals share it. */
  rank: number | null
  ofN: number
  percentile: number | null
  rows: FinalPersonRow[]
  advice: string[]
}

type Analysis = FinalBatchAnalysis | null | undefined

/** The student of this id; a name never finds anybody. */
export function finalPerson(analysis: Analysis, uid: string): FinalPersonView | null {
  if (!analysis?._ana || !uid) return null
  // The engine's id is tried first, then the feed's `student_uid`. If neither matches, the index
  // is -1 and the row lookup returns null.
  const byNumber = analysis._ana.students.findIndex(({ id }) => id === uid)
  const index =
    byNumber >= 0 ? byNumber : analysis._students.findIndex(({ student_uid }) => student_uid === uid)
  return finalPersonAtRow(analysis, index)
}

export function finalPersonAtRow(analysis: Analysis, index: number): FinalPersonView | null {
  const results = analysis?._ana?.students ?? []
  const [result, student] = [results[index], analysis?._students[index]]
  if (!Number.isInteger(index) || !analysis || !result || !student) return null
  const { total } = result
  // Drops null totals but keeps a total of 0, which `??` doesn't replace.
  const totals = results.flatMap((other) => other.total ?? [])
  // Counts strictly higher totals, so 90, 85, 85, 70 rank 1, 2, 2, 4. Their percentiles are 100,
  // 75, 75 and 25. The student's own total is in the list, so the division never meets a length of
  // 0.
  const ahead = total === null ? null : countOf(totals, (other) => other > total)
  const rows = analysis._items.map(({ name, unit }) => {
    const [raw, score] = [entered(entryOf(student.raws, name)), entered(entryOf(result.scores, name))]
    // Pending here means that neither a raw result nor a score exists. In the item rows the same
    // word counts entries that still await a score.
    return { name, unit: textOf(unit), raw, score, pending: raw === null && score === null }
  })
  return {
    uid: textOf(student.student_uid) || result.id,
    name: result.name,
    total,
    level: result.level,
    rank: ahead === null ? null : ahead + 1,
    ofN: totals.length,
    percentile: ahead === null ? null : toTenth((1 - ahead / totals.length) * 100),
    rows,
    advice: adviceOn(rows, analysis),
  }
}

function entered(value: unknown): string | number | null {
  if (isBlank(value)) return null
  return typeof value === 'number' ? value : textOf(value)
}

function adviceOn(rows: readonly FinalPersonRow[], { _items, configPending }: FinalBatchAnalysis): string[] {
  const advice: string[] = []
  const rated: { name: string; rate: number }[] = []
  rows.forEach(({ name, raw, score }, place) => {
    // `place` pairs the row with its item, so filtering or sorting the rows beforehand would apply
    // the wrong maximum.
    const [points, max] = [numberOf(score), positive(_items[place]?.maxScore)]
    if (score === null && raw === null) advice.push(`「${name}」待补录（不计 0 分），补录后再核对总评`)
    else if (score === null) advice.push(`「${name}」有原始成绩但待判分，暂不判断该项得分率`)
    else if (points === null || max === null || points < 0 || points > max) {
      advice.push(`「${name}」得分或项目满分待核对，暂不判断该项得分率`)
    } else rated.push({ name, rate: (points / max) * 100 })
  })
  // While the configuration is unconfirmed, the maxima can't support a ranking, so the notes on
  // single items are all that is returned.
  if (configPending) return [...advice, '项目配置待确认，暂不判断个人薄弱项']
  // With no rated item the minimum is Infinity, so the next check ends this case as well as the
  // one where every rate is full.
  const lowest = Math.min(...rated.map(({ rate }) => rate))
  if (lowest >= 100) return advice
  // Rates are floating-point quotients, so ties are found with a small tolerance: 12 of 15 and 16
  // of 20 are both 80% and get named together.
  const names = rated.filter(({ rate }) => rate - lowest < 1e-9).map(({ name }) => `「${name}」`)
  const weakest = names.length > 1 ? `${names.join('、')}并列最低` : `最弱项目${names[0]}`
  return [...advice, `本人已评分项目中，${weakest}得分率 ${toTenth(lowest)}%，可优先关注`]
}
