/*
 * Arranges fitness records and their statistics as a report snapshot. The statistics are the
 * caller's `summary` or, without one, are gathered from `FA` by `summaryOf`, which uses the same
 * names for the overall figures, so the overview need not know their source. Each record is then
 * laid out on its own, and its flag is settled first, because it decides which items are listed
 * and how scores and grades are worded. Scoring stays with `FA`; this code selects, counts and
 * formats.
 */
import { entryOf, type Fields, fieldsOf, isMap, isSet, listOf, rowsOf } from '../../../kit/plain-data.ts'
import { itemsBySex } from '../../fitness/analysis/items-by-sex.ts'
import type { ReportSection, ReportSnapshot } from '../snapshot.ts'
import {
  countOf,
  type DetailedMeta,
  overview,
  type Person,
  pct,
  personTables,
  show,
  snapshotOf,
  table,
  textsOf,
} from './frame.ts'

/** What is used of the fitness statistics. */
interface Statistics {
  schemeOf(grade: unknown): string
  totalOf(record: unknown, scheme: unknown): unknown
  rates?(records: unknown): unknown
  itemStats?(records: unknown): unknown
  fmtRaw?(key: string, raw: unknown): unknown
  ITEM_NAMES?: Readonly<Record<string, string>>
}

export interface FitnessInput {
  /** Names are read from `match.name`. */
  records: readonly object[]
  /** The caller's own statistics, taken as they are. */
  summary?: object
  /** `PE_FITNESS_ANALYSIS`. */
  FA: Statistics
  FitCore: { EXPECTED: Readonly<Record<number, readonly string[]>> }
  /** Whether `totalOf` chooses the total. By default it does when there is no `summary`. */
  allowFallback?: boolean
}

const COLUMNS = {
  total: ['年级', '总分', '等级', '本次状态'],
  items: ['项目', '原始成绩', '折算分', '等级', '缺项或待核对原因'],
}

/** They only make the BMI. */
const NEVER_SCORED: ReadonlySet<string> = new Set(['height_cm', 'weight_kg'])
/**
 * Both tuples hold, in this order, the text for no score, for no grade and for the reason.
 * `itemCells` takes them apart by position, so the order must stay the same in both.
 */
const NOTHING_DUE = ['—', '—', '—'] as const
const STILL_DUE = ['待折算', '待评级', '已有原始成绩，折算或等级待核对'] as const

/** Nothing without records. */
export function fitness(input: FitnessInput, meta?: DetailedMeta): ReportSnapshot | undefined {
  const records = rowsOf(fieldsOf(input)['records'])
  if (records.length === 0) return undefined
  // Checked after the empty case, so a call without records gives undefined even when the core is
  // not there.
  if (!input.FA?.totalOf || !input.FitCore) throw new Error('fitness-core-required')
  const given = isMap(input.summary) ? input.summary : undefined
  const summary = given ?? summaryOf(records, input.FA)
  const { n, exempt, abnormal, ylRate, okRate, ex, good, pass, fail, avgScore } = summary
  // A summary with either field counts flagged people apart, and then its own `pending` is used,
  // because subtraction would count them as still due. With 40 records, 35 valid, 3 exempt and 2
  // abnormal, 40 - 35 would report 5 people to retest. What `summaryOf` returns has neither field,
  // so there the subtraction applies.
  const countsFlags = Object.hasOwn(summary, 'exempt') || Object.hasOwn(summary, 'abnormal')
  const valid = countOf(n)
  const pending = countsFlags ? countOf(summary['pending']) : records.length - valid
  const flagged = Object.entries(countsFlags ? { 免测: countOf(exempt), 异常待核对: countOf(abnormal) } : {})
  // An explicit true or false wins; otherwise totals are worked out by `totalOf` only when no
  // summary was given, and read from the record's stored `total` when there was one.
  const fallback = input.allowFallback === true || (input.allowFallback !== false && !given)

  const source = given
    ? '来源：当前体测分析范围的可信记录副本、FR.reportStats 汇总与已有体测判分结果；不重新查标准、不补 0、不作因果诊断。'
    : '来源：当前体测可信记录副本与 PE_FITNESS_ANALYSIS 已有统计；不重新查标准、不补 0、不作因果诊断。'
  const onFlags = `免测 ${countOf(exempt)} 人、异常待核对 ${countOf(abnormal)} 人均不计入四率和待补测；逐人表中的历史总分仅供核对。`
  const people = records.map((record) => personOf(record, input, fallback))
  return snapshotOf(
    {
      module: '体质健康',
      rows: records.length,
      valid,
      pending,
      unit: '人',
      denominator: `总评优良率、及格率以有有效等级的 ${valid} 人为分母，单项以该项目有效成绩人数为分母`,
      kpis: [
        ...flagged.map(([label, count]) => ({ label, value: `${count} 人` })),
        { label: '优良率', value: pct(ylRate) },
        { label: '及格率', value: pct(okRate) },
      ],
      warnings: countsFlags ? [source, onFlags] : [source],
      sections: [
        overview('fitness-overview', [
          ['记录行数', records.length],
          ['有效总评', valid],
          ['待补测', pending],
          ['优', show(ex)],
          ['良', show(good)],
          ['及', show(pass)],
          ['不及', show(fail)],
          ['优良率', pct(ylRate)],
          ['及格率', pct(okRate)],
          ['总分均分', show(avgScore)],
          ...flagged,
        ]),
        ...statisticsTables(summary),
        ...personTables('fitness', COLUMNS, people, meta),
      ],
    },
    meta,
  )
}

function summaryOf(records: readonly Fields[], FA: Statistics): Fields {
  // With no `rates` the summary stays empty: the valid count becomes 0, all records count as
  // pending, and the rates show as —.
  if (!FA.rates) return {}
  const classOf = (record: Fields) => show(record['class_text'], '未分班')
  const { n, pending, ex, good, pass, fail, avgScore, yRate, okRate } = fieldsOf(FA.rates(records))
  // Grouping goes by the label as shown, so records without a class form one group, 未分班. The plain
  // sort compares character codes, which puts 10班 before 2班.
  const classes = [...new Set(records.map(classOf))]
    .sort()
    .map((cls) => ({ cls, rates: FA.rates?.(records.filter((record) => classOf(record) === cls)) }))
  const items = FA.itemStats?.(records)
  return { n, pending, ex, good, pass, fail, avgScore, ylRate: yRate, okRate, classes, items }
}

function statisticsTables({ classes, items }: Fields): ReportSection[] {
  // Rows come in two shapes: `summaryOf` nests the figures under `rates`, where the good rate is
  // called `yRate`, while a row without such a map carries `n`, `ylRate` and `okRate` itself.
  const classRow = ({ cls, label, rates, ...own }: Fields) => {
    const { n, ylRate, okRate }: Fields = isMap(rates) ? { ...rates, ylRate: rates['yRate'] } : own
    return [show(cls || label), show(n), pct(ylRate), pct(okRate)]
  }
  const itemRow = ({ name, key, n, avgScore, ylRate, okRate }: Fields) => [
    show(name, show(key)),
    show(n),
    show(avgScore),
    pct(ylRate),
    pct(okRate),
  ]
  return [
    table(
      'fitness-classes',
      '班级统计（现有汇总仅含有效总评班级）',
      ['班级', '有效总评', '优良率', '及格率'],
      rowsOf(classes).map(classRow),
    ),
    table(
      'fitness-items',
      '项目统计',
      ['项目', '有效人数', '平均分', '优良率', '及格率'],
      rowsOf(items).map(itemRow),
    ),
  ]
}

function personOf(record: Fields, { FA, FitCore }: FitnessInput, fallback: boolean): Person {
  const { grade, gender, class_text, match, flags, total } = record
  // The scheme serves both ways to a total: `totalOf` receives it, and the stored `total` is keyed
  // by it.
  const scheme = FA.schemeOf(grade)
  const flag = flagState(textsOf(flags))
  const results = fieldsOf(record['items'])
  const year = countOf(grade)
  // Nothing is due from a flagged person, so only the results that exist are listed and no item is
  // reported as missing.
  const expected = flag ? [] : itemsBySex(listOf(FitCore.EXPECTED?.[year]), year, gender)
  // Expected items come first, in their own order, followed by recorded ones that were not
  // expected; the Set drops repeats. Expected a, b with results for b, c gives the rows a, b, c,
  // where a reads 缺项.
  const items = [...new Set([...expected, ...Object.keys(results)])].map((key) => [
    show(entryOf(FA.ITEM_NAMES, key), key),
    ...itemCells(key, entryOf(results, key), flag, FA),
  ])
  // A flagged person without any result still gets one row, since the detail table is built from
  // item rows and would otherwise leave that person out.
  return {
    name: fieldsOf(match)['name'],
    className: class_text,
    total: [
      show(grade),
      ...totalCells(fieldsOf(fallback ? FA.totalOf(record, scheme) : fieldsOf(total)[scheme]), flag),
    ],
    items: flag && items.length === 0 ? [['总评状态', '—', '—', flag, `${flag}，无逐项成绩可核对`]] : items,
  }
}

function flagState(flags: readonly string[]): string | undefined {
  // When both flags are present, 免测 wins.
  if (flags.includes('免测')) return '免测'
  return flags.includes('异常') ? '异常待核对' : undefined
}

function totalCells({ score, grade }: Fields, flag: string | undefined): string[] {
  if (flag) return [isSet(score) ? asHistory(score) : '—', flag, flag]
  // The grade makes a total valid, not the score: a score of 72 without a grade is shown, but its
  // status stays 待补测.
  return isSet(grade) ? [show(score), show(grade), '有效总评'] : [show(score, '待补测'), '待补测', '待补测']
}

function itemCells(key: string, result: unknown, flag: string | undefined, FA: Statistics): string[] {
  // A feed may give the raw result as a bare number.
  const { raw, value, score, grade } =
    typeof result === 'number' ? fieldsOf({ raw: result }) : fieldsOf(result)
  // BMI is judged unrounded, and shown rounded.
  const entered = key === 'bmi' ? (value ?? raw) : (raw ?? value)
  // `fmtRaw` is optional and may return nothing; in either case the entered value is shown
  // unformatted.
  const rawText = isSet(entered) ? show(FA.fmtRaw?.(key, entered) ?? entered) : '缺项'
  // Height and weight get no score of their own, so a dash is complete once they are entered.
  // While missing, they are worded as due, like any other item.
  const [noScore, noGrade, unjudged] = NEVER_SCORED.has(key) && isSet(entered) ? NOTHING_DUE : STILL_DUE
  if (flag)
    return [rawText, isSet(score) ? asHistory(score) : noScore, flag, `${flag}，原始与折算仅作历史参考`]
  // Either a score or a grade is enough to clear the reason. A missing raw result still outranks
  // it below, so a score without its raw value reads 未录入原始成绩.
  const reason = isSet(score) || isSet(grade) ? '—' : unjudged
  return [rawText, show(score, noScore), show(grade, noGrade), isSet(entered) ? reason : '未录入原始成绩']
}

const asHistory = (score: unknown) => `历史原值 ${show(score)}（不计入）`
