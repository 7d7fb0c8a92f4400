/*
 * Compares scores in three ways: the school's rates over a series of batches, the items by the
 * weighted points lost in them, and the students' change between two batches. Totals, weights and
 * pairing come from neighbouring modules; the code here selects, rounds and orders. The two
 * comparisons across batches also check whether the scores have the same source and add a note if
 * not. Each result carries the version of the score rules.
 */
import { listOf, textOf } from '../../../kit/plain-data.ts'
import type { ItemKey } from '../items.ts'
import { personOf } from '../record.ts'
import { toHundredth, toTenth } from '../rounding.ts'
import { weightOf } from '../scoring/guidance.ts'
import { syncScoreRuleVersion } from '../tables/lookup-tables.ts'
import { matchCohorts } from './cohorts.ts'
import { expectedItemsOf, missingCountOf } from './expected.ts'
import { byName } from './figures.ts'
import { averageGapOf, gapItemsOf, gapNameOf, isGapItem, type Tables } from './gap-lines.ts'
import { layerSchoolOf } from './layers/school.ts'
import { type AnalysisRecord, type BatchPair, gradeNumber, type Records } from './record.ts'
import { type AskedScheme, schemeDefault, type TotalOptions, totalScoreOf } from './totals.ts'

/** The school's rates from batch to batch. */
export function schoolTrend(history: Records<BatchPair>, { scheme }: { scheme?: AskedScheme } = {}) {
  // Holds true, false or both. Batches flagged true, true, false leave two members, and that sets
  // the note; a single source leaves one.
  const scorers = new Set(listOf(history).map(({ records }) => isScoredHere(records)))
  return {
    batches: listOf(history).map(({ meta, records }) => {
      const midState = Boolean(meta?.mid_state)
      const { denoms, rates } = layerSchoolOf(records, { scheme, midState })
      const label = textOf(meta?.school_year) + textOf(meta?.round)
      return {
        batchId: meta?.batch_id,
        label,
        n: denoms.records,
        valid: denoms.tested,
        yl: rates.ylRate,
        ok: rates.okRate,
        midState,
      }
    }),
    crossVersionNote:
      scorers.size > 1
        ? '两批次判分来源不同（文件自带得分 / 内置国标补判混用），趋势对比仅供参考——建议统一判分口径后再看'
        : '',
    scoreVersion: syncScoreRuleVersion(),
  }
}

/** The items by how many points of the total their failures cost. */
export function weakWeightedBoard(
  given: Records,
  { scheme, tables }: { scheme?: AskedScheme; tables?: Tables } = {},
) {
  const records = listOf(given)
  // Expected items are added to those on record, so an item that nobody has a result in still
  // appears through its missing count.
  const keys = new Set(
    records.flatMap((record) => [...gapItemsOf(record), ...expectedItemsOf(record.grade, record.gender)]),
  )
  const rows = [...keys].filter(isGapItem).map((key) => {
    const failing = records.filter((record) => pointsShort(record, key) > 0)
    // The weight is looked up for each student, since it depends on grade and sex. At a weight of
    // 20, scores of 50 and 40 give 20×10 + 20×20 = 600. Without a weight a failure still counts in
    // failN but adds 0.
    const weightIn = ({ grade, gender }: AnalysisRecord) =>
      weightOf(gradeNumber(grade), gender, key, scheme || schemeDefault(grade)) ?? 0
    return {
      key,
      name: gapNameOf(key),
      failN: failing.length,
      missing: missingCountOf(records, key),
      weighted: toHundredth(
        failing.reduce((sum, record) => sum + weightIn(record) * pointsShort(record, key), 0),
      ),
      avgGapRaw: averageGapOf(failing, key, tables),
    }
  })
  // An item with no failures stays if somebody lacks a result. Its weighted sum is 0 and the tie
  // goes to more failures, so it sinks to the end.
  return {
    rows: rows
      .filter(({ failN, missing }) => failN + missing > 0)
      .sort((one, other) => other.weighted - one.weighted || other.failN - one.failN),
    scoreVersion: syncScoreRuleVersion(),
    note: '加权分=Σ(单项权重×(60−得分))，只统计实测未达标者；权重按当前口径，缺测单列不计',
  }
}

/** The students by how much their total rose. The order alone shows it: nobody is given a place. */
export function progressBoard(previous: Records, current: Records, options: TotalOptions = {}) {
  const { pairs, matchRate } = matchCohorts(previous, current)
  const rows = pairs.flatMap(({ from, to }) => {
    const [before, after] = [totalScoreOf(from, options), totalScoreOf(to, options)]
    // A pair lacking either total gets no row but still counts in `matched`, which can therefore
    // exceed the number of rows.
    if (before === null || after === null) return []
    const { name, cls } = personOf(to)
    // The change is rounded from the exact totals, not from the two shown. From 70.04 to 75.06 the
    // row shows 70 and 75.1, yet a change of 5.
    return {
      name,
      classText: cls,
      fromScore: toTenth(before),
      toScore: toTenth(after),
      delta: toTenth(after - before),
    }
  })
  const comparable = isScoredHere(previous) === isScoredHere(current)
  return {
    rows: rows.sort((one, other) => other.delta - one.delta || byName(one.name, other.name)),
    matched: pairs.length,
    matchRate,
    comparable,
    note: comparable ? '' : '两批次判分来源不同（文件自带 / 内置国标补判），进步值对比仅供参考',
    scoreVersion: syncScoreRuleVersion(),
  }
}

/**
 * A missing score is read as 60 and so falls 0 short, which keeps untested students out of the
 * failures. A 45 gives 15; an 80 gives -20, which the test for more than 0 leaves out.
 */
const pointsShort = ({ items }: AnalysisRecord, key: ItemKey) => 60 - (items?.[key]?.score ?? 60)

/**
 * One flagged record marks the whole batch. An empty batch counts as not scored here.
 */
const isScoredHere = (records: Records) =>
  listOf(records).some(({ flags }) => flags?.includes('score:builtin'))
