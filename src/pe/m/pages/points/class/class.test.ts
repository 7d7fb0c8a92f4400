import { expect, test } from 'vitest'
import type { HubConfig, StudentRow } from '../../../hub/records.ts'
import { blockedHint, buildIdentities } from './identities.ts'
import { findClass } from './opening.ts'

const student = (student_uid: string, more: Partial<StudentRow> = {}): StudentRow => ({
  student_uid,
  name: '李欣怡',
  className: '一班',
  ...more,
})

test.each([
  ['by its name', ['a'], ['a', 'a'], '', 'u0 u1'],
  ['students without an id, where nobody has one', ['a'], ['', ''], 'a', 'u0 u1'],
  ['only the assigned, where some are not', ['a'], ['a', ''], 'a', 'u0'],
  ['one of two namesakes by its id', ['a', 'b'], ['a', 'b'], 'b', 'u1'],
  ['namesakes without an id', ['a', 'b'], ['a', 'b'], '', '发现同名班级'],
  ['an id that the name does not have', ['a'], ['a'], 'x', '班级编号与名单不匹配'],
  ['no students', ['a'], [], 'a', 'zero'],
])('the class: %s', (_, classIds, assigned, classId, expected) => {
  const config: HubConfig = {
    ok: true,
    classes: classIds.map((id) => ({ id, name: '一班' })),
    students: assigned.map((id, at) => student(`u${at}`, { classId: id })),
  }
  const { problem, zeroRoster, students } = findClass(config, { className: '一班', classId, peClassId: '' })
  const uids = students.map(({ student_uid }) => student_uid).join(' ')
  expect(problem.split('，')[0] || (zeroRoster ? 'zero' : uids)).toBe(expected)
})

const PHOTO = 'data:image/png;base64,AAAA'

test.each([
  ['other numbers', { student_number: '8' }, {}, ['', '']],
  ['007 and 7', {}, {}, ['待辨识', '待辨识']],
  ['a photo of her own', {}, { avatars: { one: PHOTO } }, ['', '待辨识']],
  ['one photo for both', {}, { avatars: { one: PHOTO, two: PHOTO } }, ['待辨识', '待辨识']],
  ['a key that both have', { source_id: 'one' }, { avatars: { one: PHOTO } }, ['待辨识', '待辨识']],
  ['a picture from elsewhere', {}, { avatars: { one: 'https://example.com/a.png' } }, ['待辨识', '待辨识']],
  [
    'a conflict',
    { student_number: '8' },
    { avatarConflicts: [{ key: 'two', reason: 'identity' }] },
    ['', '标识待核对'],
  ],
  ['one uid', { student_uid: 'roster:one', student_number: '8' }, {}, ['标识待核对', '标识待核对']],
])('namesakes with %s', (_, second, config, expected) => {
  const students = [
    student('one', { student_number: '007' }),
    student('two', { student_number: 7, ...second }),
  ]
  const identities = buildIdentities(students, { ok: true, ...config })
  expect(identities.map((one) => blockedHint(one, one.photo !== '').split('：')[0])).toEqual(expected)
})
