/*
 * Checks how results are typed and read: the wording of durations, the keys a project needs and
 * the grade words offered for a sex.
 */
import { expect, test } from 'vitest'
import { signKeys } from './mount.ts'
import { durationSeconds, gradeOptions } from './text.ts'

// Rounding to hundredths comes before the split into minutes, so 59.996 becomes 60 and reads as a
// full minute. Empty text counts as zero.
test.each([
  [8.05, '8.05 秒'],
  [59.996, '1 分 0 秒'],
  [61.5, '1 分 1.5 秒'],
  [218, '3 分 38 秒'],
  ['', '0 秒'],
  [-1, ''],
  ['8秒', ''],
])('%j seconds read %j', (seconds, text) => expect(durationSeconds(seconds)).toBe(text))

test.each([
  [{ precision: 0 }, ''],
  [{ precision: 0, minuteSeconds: true }, '.:'],
  [{ negative: true }, '.±'],
])('%j needs the keys %j', (spec, keys) => expect(signKeys(spec).join('')).toBe(keys))

test('grade words come from the table of the sex, or from the one for both', () => {
  const table = { 男: [[' 优 ', 95], [''], 'x', ['良', 85]], '': [['及格', 60]] }
  const item = { criterion: 'graded', table }
  expect([gradeOptions(item, '男'), gradeOptions(item, '女')]).toEqual([['优', '良'], ['及格']])
  expect(gradeOptions({ criterion: 'measure', table }, '男')).toEqual([])
})
