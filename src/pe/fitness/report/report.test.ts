/*
 * Pins down rules of the reports on small made-up records: how shares and means are counted, when
 * a total is still pending, whose identity a roster may fill in, and what the self-check finds.
 * Each test hands records to one function and compares plain results, so nothing is shared but the
 * `student` helper.
 */
import { expect, test } from 'vitest'
import { totalPending } from '../batch/total-pending.ts'
import { buildNationalRoster } from './national-roster.ts'
import { checkReportPackage } from './self-check.ts'
import { itemStatRow } from './stat-rows.ts'

const student = (name: string, class_no: number, more = {}) => ({
  match: { name },
  grade: 5,
  class_no,
  class_text: `5年级${class_no}班`,
  gender: 1,
  ...more,
})

test('shares count the graded, the mean counts the scored', () => {
  // Two of the four have a grade, so one of them is a share of 0.5. Three have a score, and (95 +
  // 40 + 71) / 3 gives 68.67.
  const runs = [{ grade: '优', score: 95 }, { grade: '不及', score: 40 }, { score: 71 }, {}]
  const records = runs.map((run_50m_s) => ({ items: { run_50m_s } }))
  expect(itemStatRow(records, 'run_50m_s')).toEqual([1, 0.5, 0, 0, 0, 0, 1, 0.5, 1, 0.5, 1, 0.5, 2, 68.67])
})

test('only a derived total counts while testing is under way', () => {
  const from = (kind: string) => ({ _scoreMeta: { sources: { totals: { single: { grade: { kind } } } } } })
  const ofFinished = { ...from('file'), _analysis_source: { mid_state: false } }
  // A total from a file is pending unless the record itself says that testing is over; a total
  // without any source is pending too.
  const pending = [from('file'), from('derived'), {}, ofFinished].map((record) =>
    totalPending(record, 'single', true),
  )
  expect(pending).toEqual([true, false, true, false])
})

test('a roster takes identities only from a student who is beyond doubt', () => {
  const listed = (name: string, student_number: string) => ({
    name,
    student_number,
    className: '五(2)班',
    birth_date: '2014/9/1',
  })
  const students = [listed('王浩', '7'), listed('王浩', '8'), listed('李欣', '9')]
  // The number G8 tells one 王浩 from the other, while the one without a number stays blank. 李欣 is
  // listed in class 2, not class 10, and stays blank as well.
  const records = [student('李欣', 10), student('王浩', 2, { student_uid: 'G8' }), student('王浩', 2)]
  const { rows } = buildNationalRoster(null, records, { students })
  expect(rows.map((row) => [row[1], row[3], row[7]])).toEqual([
    [2, '', ''],
    [2, '8', '2014-09-01'],
    [10, '', ''],
  ])
})

test('the self-check finds missing classes, nameless rows and exempt strangers', () => {
  // Classes 1 and 3 leave a gap at 2, and the nameless row with class 0 is not counted among the
  // two reported.
  const records = [student('王浩', 1), student('李欣', 3), student('', 0)]
  const checks = checkReportPackage(
    records,
    [{ name: '张敏', grade: 5, note: '在籍不在校（休学）' }],
    'quishi',
  )
  const byName = Object.fromEntries(checks.map((check) => [check.name, check]))
  expect(byName).toMatchObject({
    基础字段: { level: 'red', _people: [{ fields: { name: true, class_no: true } }] },
    缺班检测: { level: 'yellow', msg: expect.stringContaining('缺少：5年级2班（') },
    人员勾稽: { level: 'green', msg: expect.stringContaining('区市上报 2') },
    名单勾稽: { level: 'yellow' },
  })
  expect(byName).not.toHaveProperty('民族代码')
})
