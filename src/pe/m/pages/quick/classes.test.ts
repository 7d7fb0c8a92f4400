/*
 * Checks on one small roster which class a link means, whose members are certain and what the
 * picker offers.
 */
import { expect, test } from 'vitest'
import { certainMembers, classChoices, classesOf, findClass } from './classes.ts'

/**
 * 一班 has two ids, 二班 a student without one, 三班 no id at all, and the id d goes by two names.
 */
const roster = [
  ['一班', 'a'],
  ['一班', 'b'],
  ['二班', 'c'],
  ['二班', ''],
  ['三班', ''],
  ['四班', 'd'],
  ['肆班', 'd'],
].map(([className = '', classId = ''], at) => ({ student_uid: `s${at}`, name: '某', className, classId }))
const classes = classesOf(roster)

test.each([
  ['一班', '', undefined, undefined],
  ['一班', 'b', 'b', 1],
  ['', 'a', 'a', 1],
  ['二班', 'a', undefined, undefined],
  ['二班', 'c', 'c', undefined],
  ['三班', '', '', undefined],
  ['四班', 'd', 'd', undefined],
])('a link to %j, %j means the class %j with %j certain members', (name, id, found, members) => {
  const cls = findClass(classes, { name, id })
  expect([cls?.id, certainMembers(roster, cls)?.length]).toEqual([found, members])
})

test('a class without an id is offered for fitness alone, and only where its name is enough', () => {
  const labels = (forFitness: boolean) => classChoices(classes, forFitness).map(({ label }) => label)
  // The id d keeps the name it was first seen with, so 肆班 is missing. 二班 without an id shares its
  // name with c and is not offered even for fitness.
  expect(labels(false)).toEqual(['二班 · 编号 c', '四班', '一班 · 编号 a', '一班 · 编号 b'])
  expect(labels(true).filter((label) => !labels(false).includes(label))).toEqual(['三班'])
})
