/*
 * Arranges a finished final-score analysis as a report snapshot: an overview, class and item
 * statistics, and the two tables that list everybody. Data runs one way: the analysis is read as
 * loosely typed fields, each student is paired by position with an entry of the original results,
 * and the resulting cells go to the shared frame. Averages and rates are taken as they come and
 * only formatted, so a wrong figure has to be traced to the analysis.
 */
import { entryOf, type Fields, fieldsOf, isSet, rowsOf, textOf } from '../../../kit/plain-data.ts'
import type { ReportSection, ReportSnapshot } from '../snapshot.ts'
import {
  countOf,
  type DetailedMeta,
  overview,
  type Person,
  pct,
  percentPoints,
  personTables,
  show,
  snapshotOf,
  table,
  textsOf,
} from './frame.ts'

export interface FinalInput {
  /** What `PE_FINAL_SCORE.analyze` gave and, for the raw results, `originalStudents` in the same order. */
  analysis: object
}

const SOURCE =
  '来源：PE_FINAL_SCORE.analyze 的现有总评、班级和项目统计。原始成绩仅在调用方同时提供当前批次 originalStudents 时展示；缺项不补 0，不另设等级线或风险阈值。'

const COLUMNS = {
  total: ['总分', '等级', '缺项或无效原因'],
  items: ['原始项目', '原始成绩', '已有项目得分', '缺项或待核对原因'],
}

/** Nothing without students. */
export function final(input: FinalInput, meta?: DetailedMeta): ReportSnapshot | undefined {
  const analysis = fieldsOf(fieldsOf(input)['analysis'])
  const students = rowsOf(analysis['students'])
  if (students.length === 0) return undefined
  const { valid, pending, average, excellentRate, passRate } = fieldsOf(analysis['summary'])
  const { mode, maxTotal } = fieldsOf(analysis['scheme'])
  // These names set the rows of every person in the detail table and their order; a score under a
  // name that is not listed here is not shown.
  const itemNames = rowsOf(analysis['items']).map(({ name }) => textOf(name))
  const originals = rowsOf(analysis['originalStudents'])
  // Pairing goes by position, so it is given up as a whole when the counts differ: with 30
  // students and 29 originals, no raw result is shown for anyone, rather than some in the wrong
  // row.
  const entered = originals.length === students.length ? originals : []
  const people = students.map((student, place) =>
    personOf(student, rawsOf(student, entered[place]), itemNames),
  )
  return snapshotOf(
    {
      module: '期末成绩分析',
      rows: students.length,
      valid: countOf(valid),
      pending: countOf(pending),
      unit: '人',
      denominator: `总评均分与各率以有效总评 ${countOf(valid)} 人为分母；各项目得分率按该项目已有有效分值计算`,
      kpis: [
        { label: '已有总评均分', value: show(average) },
        { label: '优秀率', value: pct(excellentRate) },
        { label: '及格率', value: pct(passRate) },
      ],
      warnings: [SOURCE],
      sections: [
        overview('final-overview', [
          ['学生数', students.length],
          ['有效总评', show(valid)],
          ['待补录', show(pending)],
          ['总评均分', show(average)],
          ['优秀率', pct(excellentRate)],
          ['及格率', pct(passRate)],
          ['计分模式', show(mode)],
          ['总评满分', show(maxTotal)],
        ]),
        ...statisticsTables(analysis),
        ...personTables('final', COLUMNS, people, meta),
      ],
    },
    meta,
  )
}

function statisticsTables({ classStats, itemStats }: Fields): ReportSection[] {
  const classes = rowsOf(classStats).map(({ className, valid, pending, average }) =>
    [className, valid, pending, average].map((value) => show(value)),
  )
  // `averageRate` is already in percent points, unlike the fractions that `pct` takes: 85.5
  // becomes 85.5% here, where `pct` would make it 8550%.
  const items = rowsOf(itemStats).map(({ name, maxScore, weight, n, averageRate, invalid }) => [
    ...[name, maxScore, weight, n].map((value) => show(value)),
    percentPoints(averageRate),
    show(invalid),
  ])
  return [
    table('final-classes', '班级统计', ['班级', '有效人数', '待补录', '总评均分'], classes),
    table('final-items', '项目统计', ['项目', '满分', '权重', '有效人数', '平均得分率', '无效成绩数'], items),
  ]
}

/** Rather no raw results than those of somebody else. */
function rawsOf({ student_uid }: Fields, entered: Fields = {}): Fields {
  // The ids can only contradict the pairing when both sides have one; otherwise the position alone
  // decides. The comparison is strict, so the number 12 and the text "12" count as different
  // people.
  const another = student_uid && entered['student_uid'] && student_uid !== entered['student_uid']
  return another ? {} : fieldsOf(entered['raws'])
}

function personOf(student: Fields, raws: Fields, itemNames: readonly string[]): Person {
  const { name, className, total, level, scores } = student
  const missing = textsOf(student['missing'])
  return {
    name,
    className,
    total: [show(total, '待补录'), show(level, '待设置等级'), show(missing.join('；'))],
    items: itemNames.map((item) => {
      const score = entryOf(fieldsOf(scores), item)
      // A reason belongs to an item when it is the bare name or the name followed by a full-width
      // bracket. Without the bracket in the test, an item 跑 would also claim the reason 跑步（缺考）.
      const reasons = missing.filter((reason) => reason === item || reason.startsWith(`${item}（`))
      const reason = show(reasons.join('；'), isSet(score) ? '—' : '成绩缺项')
      return [item, show(entryOf(raws, item), '未提供'), show(score, '待补录'), reason]
    }),
  }
}
