/*
 * Tests which phone records the guard lets in and with which code it refuses the others. A small
 * roster stands in for the page's storage, and its odd rows set up the doubtful cases. Several
 * refused records have more than one flaw or a tempting match, so the expected code also fixes the
 * order of the checks.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { PE_ENTRANCE_CORE } from '../entrance-core.ts'
import { entranceHubGuard, type IncomingRecord } from './admission.ts'

/**
 * Ids come as numbers and as text, class 2 is there twice under different fields, and two students
 * of class 1 share a name once spaces are removed.
 */
const roster: Record<string, unknown[]> = {
  'mingtai.classes.v1': [{ id: 1, name: '初三（1）班' }, { id: 2 }, { class_id: '2' }, null],
  'mingtai.students.v1': [
    { classId: 1, id: 17, name: '张三' },
    { classId: '1', student_uid: 'roster:18', name: '李四' },
    { classId: '1', id: 19, name: '李 四' },
    { classId: '2', id: 20, name: '王五' },
  ],
}
const storage = { getItem: (key: string) => JSON.stringify(roster[key]) }
const admitted = { classId: '1', className: '初三（1）班' }

const refusal = (code: string, words: string) =>
  expect.objectContaining({ code: `ENTRANCE_${code}`, message: expect.stringContaining(words) })

afterEach(() => {
  vi.unstubAllGlobals()
})

// These get in despite a space in the class name, a uid without its prefix, and a missing uid with
// a name that is unique in the class.
test.each<IncomingRecord>([
  { classId: '1', student_uid: 'roster:17', className: '初三 （1）班', batch: '手机登记' },
  { class_id: 1, student_uid: 18, name: '李四' },
  { classId: 1, name: '张 三' },
])('admits %j', (record) => {
  expect(entranceHubGuard(record, { 临时: true }, '', storage)).toEqual(admitted)
})

// Names are compared without whitespace but otherwise exactly, so ASCII brackets do not match
// full-width ones. Uid 20 belongs to class 2 and is refused in class 1, although the name sent
// with it would fit there.
test.each<[IncomingRecord, string, string]>([
  [{ batch: '临时' }, 'BATCH_MISMATCH', '「手机登记」不一致'],
  [{ classId: 2 }, 'CLASS_UNRESOLVED', '班级在电脑上不存在或不唯一'],
  [{ classId: 3, className: '长'.repeat(60) }, 'CLASS_UNRESOLVED', `「${'长'.repeat(40)}」`],
  [{ classId: 1, className: '初三(1)班' }, 'CLASS_MISMATCH', '「初三(1)班」与目标班「初三（1）班」'],
  [{ classId: 1, student_uid: '20', name: '张三' }, 'UID_MISMATCH', '张三 的 uid（20）'],
  [{ classId: 1, student_uid: 'roster:' }, 'UID_MISMATCH', '未知学生 的 uid'],
  [{ classId: 1, name: '李四' }, 'IDENTITY_AMBIGUOUS', '有 2 名同名学生'],
  [{ classId: 1, name: '王五' }, 'IDENTITY_REJECTED', '王五 不在班级「初三（1）班」'],
])('refuses %j with %s', (record, code, words) => {
  expect(() => entranceHubGuard(record, null, null, storage)).toThrow(refusal(code, words))
})

test('a seal counts before all else, and only one that was set', () => {
  // This record also names the wrong batch, so the code shows that the seal is checked first.
  expect(() => entranceHubGuard({ batch: '临时' }, { 手机登记: true })).toThrow(
    refusal('BATCH_SEALED', '已封账'),
  )
  // An empty object inherits a constructor, which must not pass for a seal. The record names no
  // class, hence null.
  expect(entranceHubGuard({}, {}, 'constructor')).toBeNull()
})

test('reads the page’s storage when it is handed none; an unreadable roster has no classes', () => {
  const guard = () => PE_ENTRANCE_CORE.entranceHubGuard({ classId: 1, name: '张三' })
  vi.stubGlobal('localStorage', storage)
  expect(guard()).toEqual(admitted)
  // Broken JSON reads as an empty roster, so the class is what cannot be found.
  vi.stubGlobal('localStorage', { getItem: () => '[{' })
  expect(guard).toThrow(refusal('CLASS_UNRESOLVED', '不存在'))
})
