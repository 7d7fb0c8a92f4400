/*
 * Pins down when overviewOf refuses a class, which duties it keeps, and which numbers maskPhone
 * shortens. The overview cases run through one helper with a fixed Thursday, so weekday and date
 * rules give the same answer whenever the tests run.
 */
import { expect, test } from 'vitest'
import type { HubConfig } from '../../hub/records.ts'
import { maskPhone, overviewOf } from './overview.ts'

const THURSDAY = '2026-03-12'
const student = (student_uid: string, classId: string, className = '一班') => ({
  student_uid,
  name: student_uid,
  classId,
  className,
})
const open = (search: string, config: Partial<HubConfig>) =>
  overviewOf({ ok: true, ...config }, new URLSearchParams(search), THURSDAY)

test.each([
  ['two classes of the name', 'c=一班', [student('a', '1'), student('b', '2')]],
  ['an id without a name', 'cid=1', [student('a', '1')]],
  ['a student without an id', 'c=一班', [student('a', '1'), student('b', '')]],
  ['the id under another name', 'c=一班&cid=1', [student('a', '1'), student('b', '1', '二班')]],
])('refuses %s', (_, search, students) => expect(open(search, { students })).toBeUndefined())

test('shows the duties of this class and this day alone', () => {
  // 明天 falls to its weekday and 昨天 to its date. 常任 names no class but belongs through student a.
  // 同名班 gives just a class name, which two classes share here, so it proves nothing.
  const duties = [
    { student_name: '今天', classId: '1', role: '值日生', week_days: '周四' },
    { student_name: '明天', classId: '1', role: '值日生', week_days: '周五' },
    { student_name: '常任', studentUid: 'a', role: '班长' },
    { student_name: '昨天', class_id: '1', role: '班长', day: '2026-03-11' },
    { student_name: '同名班', className: '一班', role: '班长' },
  ]
  expect(open('c=一班&cid=1', { students: [student('a', '1'), student('b', '2')], duties })).toMatchObject({
    size: 1,
    namesake: true,
    onDuty: ['今天'],
    committee: [{ name: '常任', role: '班长' }],
  })
})

test('masks only numbers of eight digits and more', () => {
  expect(['13812345678', '1234567', '138-1234-5678'].map(maskPhone)).toEqual([
    '138 **** 5678',
    '1234567',
    '138-1234-5678',
  ])
})
