/*
 * Checks when a class name and number single out one class, which students it then gets and under
 * which key it is stored. Each configuration is uncertain or incomplete in its own way, and the
 * table asks it with and without a number.
 */
import { expect, test } from 'vitest'
import type { HubConfig } from '../../hub/records.ts'
import { findRoster, unassignedNotice } from './roster.ts'

const student = (uid: string, className: string, classId?: string) => ({
  student_uid: uid,
  name: uid,
  className,
  ...(classId && { classId }),
})
const row = (id: string, name: string) => ({ id, name })

/**
 * Two ids under one name: the name alone is refused, and with a number the key is that id, since
 * the name would fit both classes.
 */
const twins: HubConfig = {
  ok: true,
  classes: [row('a', '三1班'), row('b', '三1班')],
  students: [student('s1', '三1班', 'a'), student('s2', '三1班', 'b')],
}
/**
 * `s2` has the name but no id. Asking by number leaves it out, and the key becomes `a` instead of
 * the name.
 */
const halfAssigned: HubConfig = {
  ok: true,
  classes: [row('a', '三1班')],
  students: [student('s1', '三1班', 'a'), student('s2', '三1班')],
}
const empty: HubConfig = { ok: true, classes: [row('a', '三1班'), row('b', '三2班')], students: [] }
/**
 * Has no list of classes, which is accepted only because `__local` is set.
 */
const onPhone: HubConfig = { ok: true, __local: true, students: [student('s1', '未分班')] }

// In the fifth place undefined means that no roster may be found, while an empty array is a class
// that is found without students. The last entry is the expected key.
test.each<[string, HubConfig, string, string, string[] | undefined, string?]>([
  ['two classes of one name', twins, '三1班', '', undefined],
  ['one of them by its number', twins, '三1班', 'b', ['s2'], 'b'],
  ['a number that belongs to another name', twins, '三2班', 'a', undefined],
  ['students without a class among them', halfAssigned, '三1班', '', undefined],
  ['the assigned ones by the number', halfAssigned, '三1班', 'a', ['s1'], 'a'],
  ['a class without students', empty, '三1班', '', [], '三1班'],
  ['a class without students, by its number', empty, '三1班', 'a', [], '三1班'],
  ['a class that moved its students away', { ...twins, students: [] }, '三1班', 'a', undefined],
  ["the phone's own roster", onPhone, '未分班', '', ['s1'], '未分班'],
  ["the phone's own roster, which knows no numbers", onPhone, '未分班', 'a', undefined],
  ['a configuration that is not whole', { ok: true, students: [] }, '三1班', '', undefined],
  ['no class at all', onPhone, '', '', undefined],
])('%s', (_, config, className, classId, uids, key) => {
  const found = findRoster(config, { className, classId })
  expect(found?.students.map(({ student_uid }) => student_uid)).toEqual(uids)
  expect(found?.key).toBe(key)
})

test('says how many are not on the list', () => {
  const found = findRoster(halfAssigned, { className: '三1班', classId: 'a' })
  expect(found && unassignedNotice(found)).toMatch(/^已核对1人；另1人班级归属待核对/)
})
