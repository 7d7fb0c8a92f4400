/*
 * Checks which requests for a class, by name, id or both, select exactly one, and when uncertain
 * membership blocks it.
 */
import { expect, test } from 'vitest'
import { selectClass } from './choices.ts'

const student = (className: string, classId: string) => ({ student_uid: 's', name: '甲', className, classId })
const classes = [
  { id: 'a', name: '一班' },
  { class_id: 'b', className: '一班' },
  { id: 'c', name: '二班' },
  { id: 'd', name: '三班' },
]
/**
 * The second student names 二班 without an id and the third carries id `d` under another name, which
 * blocks both classes; 四班 exists only through its student.
 */
const students = [student('一班', 'a'), student('二班', ''), student('别名', 'd'), student('四班', '')]

test.each([
  ['一班', '', 'invalid', 0],
  ['一班', 'a', 'valid', 1],
  ['', 'b', 'valid', 0],
  ['二班', 'a', 'invalid', 0],
  ['二班', 'c', 'blocked', 0],
  ['三班', '', 'blocked', 0],
  ['四班', '', 'valid', 1],
])('%j with id %j is %s, with %i students', (name, id, state, count) => {
  const selection = selectClass({ classes, students }, { name, id })
  expect([selection.state, selection.students.length]).toEqual([state, count])
})
