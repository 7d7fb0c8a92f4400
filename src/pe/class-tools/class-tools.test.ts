/*
 * Checks the class tools through the published ClassToolsCore object, the same entry its users
 * have. Randomness is replaced by fixed chances, so each draw has one exact outcome. The cases
 * cover dealing, refused input, rounds without repeats and the comparison of rosters.
 */
import { expect, test } from 'vitest'
import { ClassToolsCore } from './class-tools-core.ts'

const { roster, numbers, shuffle, groups, pick, draw, task, taskPool, sameRoster } = ClassToolsCore
const first = () => 0
const student = (student_uid: string, name = '李明') => ({ student_uid, name })

test('shuffles from the end, and deals like cards', () => {
  // With chance 0 each step swaps the last open place with the first: ABCD, DBCA, CBDA, BCDA.
  expect(shuffle([...'ABCD'], first).join('')).toBe('BCDA')
  expect(shuffle([...'ABCD'], () => 0.99).join('')).toBe('ABCD')
  // Seven letters shuffle to BCDEFGA, and every third one goes to the same group.
  expect(groups([...'ABCDEFG'], '3', first).map((group) => group.join(''))).toEqual(['BEA', 'CF', 'DG'])
})

// Each message is a part of the expected error text. The uids "a" and " a " collide because they
// are trimmed before the check.
test.each<[string, () => unknown]>([
  ['名单人数无效', () => roster(Array.from({ length: 501 }, (_, at) => student(`s${at}`)))],
  ['名单身份缺失或重复', () => roster([student('a'), student(' a ')])],
  ['名单身份缺失或重复', () => roster([student('a', '长'.repeat(81))])],
  ['1 至 200', () => numbers(1, 201)],
  ['1 至 200', () => numbers('', 5)],
  ['1 至 200', () => numbers(1.5, 3)],
  ['组数须为', () => groups([...'ABCDE'], 6)],
  ['组数须为', () => groups([...'ABCDE'], 1)],
  ['1 至 60 项', () => draw([' ', ''])],
  ['1 至 60 项', () => draw(['跑', '长'.repeat(81)])],
])('refuses: %s', (message, work) => expect(work).toThrow(message))

test('limits the count of numbers and not their values, and picks none of them twice', () => {
  expect(numbers(500, 699)).toHaveLength(200)
  expect(pick(numbers('7', '8'), ['7'], first)).toEqual({ number: 8 })
  expect(pick(numbers(7, 8), ['8', '7'])).toBeNull()
})

test('a new round of tasks never begins with the last task of the one before', () => {
  expect(['warmup', 'fitness', 'team', 'cooldown', 'all'].map((key) => taskPool(key).length)).toEqual([
    10, 10, 8, 8, 36,
  ])
  // The reversed round ends with w01, so the new one has to start from w02.
  const round = taskPool('warmup')
    .map(({ id }) => id)
    .reverse()
  expect(task('warmup', round, first)).toMatchObject({ task: { id: 'w02' }, recycled: true })
  // An unknown category falls back to all tasks, and a chance of 1 is held to the last of them,
  // c08.
  expect(task('no such', [], () => 1)).toMatchObject({ task: { id: 'c08' }, recycled: false })
})

test('a roster stays the same when students join, but not when one is renamed or gone', () => {
  const now = [
    [student('a'), student('b')],
    [student('a', '王红')],
    [student('b')],
    [student('a'), student('a')],
  ]
  // The last roster holds the same uid twice; `roster` throws on it, and sameRoster answers false.
  expect(now.map((current) => sameRoster([student('a')], current))).toEqual([true, false, false, false])
})
