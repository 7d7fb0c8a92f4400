/*
 * Pins down how pasted lines are split into class, name and score, and which rows count as
 * namesakes.
 */
import { expect, test } from 'vitest'
import { importQuestion, parseRoster } from './pasted-lines.ts'

const prefs = { event: 'sprint', className: ' 本批 ' }

// A score of 0 falls back to the default of 14. The class「初一(1)班」has six characters, too many for
// a class in front, so it is read as the name.
test.each([
  ['初一1班 甲乙 13.5', ['初一1班', '甲乙', 13.5]],
  ['甲乙，13.5秒\t多余', ['本批', '甲乙', 13.5]],
  ['甲乙', ['本批', '甲乙', 14]],
  ['甲乙 0', ['本批', '甲乙', 14]],
  ['初一(1)班 甲乙', ['本批', '初一(1)班', 14]],
])('the line %s', (line, [className, name, initialScore]) => {
  expect(parseRoster(`\r\n , \n${line}\n`, prefs)).toMatchObject([{ className, name, initialScore }])
})

test('only a namesake of the same class is announced', () => {
  const rows = parseRoster('一班 甲乙\n二班 甲乙', prefs)
  expect(importQuestion(rows, [{ name: '甲乙', className: '一班' }])).toContain('其中 1 人与现有名单同名同班')
})
