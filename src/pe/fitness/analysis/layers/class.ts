/*
 * Groups the records by class label and sets the classes side by side in one item or in the total.
 * The measure is resolved first into two readers, one for the result and one for the score.
 * Spread, range and cuts are made from the results, averages and differences from the scores. A
 * class without an average stays in the list but gets no line among the differences.
 */
import { groupBy } from '../../../../kit/group-by.ts'
import { listOf } from '../../../../kit/plain-data.ts'
import { byCodeUnits } from '../../../../kit/text/by-code-units.ts'
import { boxStats } from '../../batch/stats.ts'
import type { ItemKey } from '../../items.ts'
import { toTenth } from '../../rounding.ts'
import { syncScoreRuleVersion } from '../../tables/lookup-tables.ts'
import { isNumber, meanOf } from '../figures.ts'
import { directionOf, gapNameOf, inShownUnit, shownUnitOf } from '../gap-lines.ts'
import { type AnalysisRecord, classLabelOf, gradeNumber, type Records, unheldItem } from '../record.ts'
import { type TotalOptions, totalScoreOf } from '../totals.ts'

type Compared = ItemKey | '__total__'

const FEWEST_FOR_ENDS = 15

/** The classes side by side, in one item or in the total. */
export function layerClassOf(given: Records, item: Compared, options: TotalOptions = {}) {
  const records = listOf(given)
  // The two readers are split off here, so that the rest can be spread into the returned data
  // without carrying functions along.
  const { resultOf, scoreOf, ...described } = measureOf(item, options)
  const scoresOf = (members: readonly AnalysisRecord[]) => members.map(scoreOf).filter(isNumber)
  // One pooled mean over the students' scores, not a mean of the class averages, so a large class
  // weighs more than a small one.
  const overall = meanOf(scoresOf(records))
  const classes = [...groupBy(records, classLabelOf)]
    .map(([classText, members]) => ({
      classText,
      grade: members[0].grade,
      n: members.length,
      ...spreadOf(members.map(resultOf).filter(isNumber), described.dir),
      avgScore: meanOf(scoresOf(members), toTenth),
    }))
    .sort(
      (one, other) =>
        gradeNumber(one.grade) - gradeNumber(other.grade) || byCodeUnits(one.classText, other.classText),
    )
  return {
    item,
    ...described,
    classes,
    diffs: classes
      .flatMap(({ classText, avgScore: avg }) =>
        avg === null || overall === null ? [] : { classText, avg, delta: toTenth(avg - overall) },
      )
      .sort((one, other) => other.delta - one.delta),
    overallAvg: overall === null ? null : toTenth(overall),
    scoreVersion: syncScoreRuleVersion(),
    note: '差值=班级均分−全体均分（同口径）；箱线/极差基于原始成绩；<15 人的班不出高低段',
  }
}

function measureOf(item: Compared, options: TotalOptions) {
  if (item === '__total__') {
    const scoreOf = (record: AnalysisRecord) => totalScoreOf(record, options)
    return { itemName: '总评', unit: '分', dir: 'higher', resultOf: scoreOf, scoreOf }
  }
  return {
    itemName: gapNameOf(item),
    unit: shownUnitOf(item),
    dir: directionOf(item),
    // A held or absent item yields NaN here and null as a score. The isNumber filters take such
    // students out of the figures, while `n` still counts them as members.
    resultOf: (record: AnalysisRecord) => inShownUnit(item, unheldItem(record, item)?.raw ?? Number.NaN),
    scoreOf: (record: AnalysisRecord) => unheldItem(record, item)?.score ?? null,
  }
}

function spreadOf(values: number[], dir: string) {
  // Sorts in place, so the array must belong to this function, as the filtered one from the caller
  // does.
  const bestFirst = values.sort((one, other) => (dir === 'lower' ? one - other : other - one))
  const lowSample = values.length < FEWEST_FOR_ENDS
  // With 15 values this is round(4.05) = 4, and the cuts are the 4th best and the 4th worst value.
  // A single value would give n = 0, and at(-0) reads the first element; the low-sample test keeps
  // that from being used.
  const n = Math.round(values.length * 0.27)
  return {
    testedN: values.length,
    box: boxStats(values),
    range: values.length > 0 ? toTenth(Math.max(...values) - Math.min(...values)) : null,
    top27: lowSample ? null : { n, cut: bestFirst[n - 1] },
    bottom27: lowSample ? null : { n, cut: bestFirst.at(-n) },
    lowSample,
  }
}
