/*
 * Runs the picker on a small roster with a two-name pinyin stub, checking order, search, exclusion
 * and the question before a switch. Results are written as joined student ids, so one string shows
 * both who was found and in which order.
 */
import { expect, it } from 'vitest'
import { createEntryPicker, type StudentSort } from './entry-picker.ts'

const picker = createEntryPicker({ initialsOf: (name) => ({ 王强: 'wq', 李明: 'lm' })[name] ?? '' })
const roster = [
  { student_uid: 'a', name: '王强', student_number: '10' },
  { student_uid: 'b', name: '赵一' },
  { student_uid: 'c', name: '李明', student_number: 2 },
  { student_uid: 'd', name: '陈二' },
  { student_uid: 'e', name: 'Tom Li', student_number: '012' },
  { student_uid: 'f', name: '安然', student_number: '10', pinyin_initials: 'A.R.' },
]
const found = (query: string, sort?: StudentSort, taken: string[] = [], allowedIds?: string[]) =>
  picker
    .filterCandidates(roster, taken, query, { sort, allowedIds })
    .map(({ student_uid }) => student_uid)
    .join('')

// Numbers compare by value: 2, then the two 10s with 安然 before 王强, then 012. The query `1` matches
// anywhere in a number, so it finds 012 as well.
it.each<[string, StudentSort | undefined, string]>([
  // Equal numbers go by name; who has none keeps the roster's order.
  ['', 'number', 'cfaebd'],
  ['', undefined, 'cfaebd'],
  ['', 'name', 'fdcabe'],
  // Without initials yet: first.
  ['', 'initial', 'bdfcea'],
  ['  ', 'number', 'cfaebd'],
  ['1', 'number', 'fae'],
  ['WQ', 'number', 'a'],
  ['tomli', 'number', 'e'],
  ['ar', 'number', 'f'],
  ['nobody', 'number', ''],
])('finds students by %j, sorted by %s', (query, sort, expected) => {
  expect(found(query, sort)).toBe(expected)
})

it('offers nobody who is taken or not allowed', () => {
  expect(found('', 'number', ['c', 'a'])).toBe('febd')
  expect(found('', 'number', ['a'], ['a', 'b'])).toBe('b')
})

// Without a known owner the draft flag changes nothing: discarding is the one choice.
it.each([
  [true, false, ['save', 'discard']],
  [true, true, ['keep', 'discard']],
  [false, true, ['discard']],
])('asks before unsaved input is left (owner known %s, draft %s)', async (owned, keepDraft, offered) => {
  // The stub sheet checks the offered keys, then answers with the given one; `undefined` stands
  // for a sheet closed without a choice.
  const choose = (key: string | undefined) =>
    picker.confirmStudentSwitch(
      async (_title, actions) => {
        expect(actions.map(({ k }) => k)).toEqual(offered)
        return key
      },
      owned,
      keepDraft,
    )
  expect(await choose(offered[0])).toBe(offered[0])
  expect(await choose(undefined)).toBeUndefined()
})
