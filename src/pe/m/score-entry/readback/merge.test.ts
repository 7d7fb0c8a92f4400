/*
 * Checks how a computer's row is worded, and how phone records and computer rows become one list
 * with its missing students, counts and filter labels. All input is built here, so the tests run
 * without a page or a computer.
 */
import { expect, test } from 'vitest'
import { countScores, filterLabels, mergeScores, type ScoreReadbackContext, selectScores } from './merge.ts'
import { computerValue } from './merge-text.ts'

// 225,500 ms is 3 × 60,000 plus 45,500. A raw value that is not all digits, such as 8.25, keeps
// its code, and a score equal to the result is not repeated.
test.each([
  ['fitness', { raw: 225_500, unit: 'ms' }, '3分45.5秒'],
  ['fitness', { raw: '5000', unit: 'ms', score: '60' }, '0分5秒 · 60 分'],
  ['fitness', { raw: 8.25, unit: 'ms' }, '8.25 ms'],
  ['entrance', { raw: '12' }, '12 单位待核对'],
  ['final', { raw: '95', score: 95 }, '95 厘米'],
  ['final', { raw: '', score: 80 }, '80 分'],
  ['final', {}, '—'],
])('a %s row %j reads %s', (domain, row, text) => {
  const unit = domain === 'final' ? 'cm' : undefined
  expect(computerValue({ student_uid: 's', ...row }, { domain, unit })).toBe(text)
})

test("the phone's record decides on its student; who is not on the roster is left out", () => {
  const students = ['s1', 's2', 's3', 's4', 's5', 's5'].map((uid) => ({ student_uid: uid, name: `名${uid}` }))
  const context: ScoreReadbackContext = { domain: 'final', classId: 'c', project: 'p', students }
  const scores = mergeScores(
    context,
    [{ studentUid: 's1', raw: '9', state: 'queued' }, { raw: '1' }],
    ['s1', 's2', 's2', 'gone'].map((uid, at) => ({ student_uid: uid, raw: at })),
    { complete: true, eligible: ({ student_uid: uid }) => uid !== 's4' },
  )
  expect(scores.merged).toMatchObject([
    { studentUid: 's1', name: '名s1', raw: '9', state: 'queued' },
    { studentUid: 's2', name: '名s2', raw: '1', state: 'committed' },
  ])
  // s4 is not eligible, and s5 stands on the roster twice, so neither is reported missing.
  expect(scores.missing.map(({ studentUid }) => studentUid)).toEqual(['s3'])
  expect(countScores(scores)).toEqual({ entered: 2, remaining: 1, queued: 1, unsettled: 1 })
  expect(selectScores(scores, 'missing')).toEqual(scores.missing)
  expect(filterLabels(scores, false).map(({ label }) => label)).toEqual([
    '全部 2',
    '保存在手机 1',
    '已收待核对 0',
    '电脑已保存 1',
    '需处理 0',
    '手机未录 1',
  ])
})
