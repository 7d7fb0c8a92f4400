import { expect, test } from 'vitest'
import type { Pupil } from '../work/pupils.ts'
import { turnAfter } from './turn.ts'

/** A letter is an attempt of that student. */
test.each<[string, earlier: string, today: string, next: string | undefined]>([
  ['the first practice: whoever has none', '', 'a', 'b'],
  ['from the end on to the start', '', 'bcd', 'a'],
  ['after a student out of order', '', 'ac', 'd'],
  ['whoever was left out comes at the end', '', 'acd', 'b'],
  ['a second try in between changes nothing', '', 'aba', 'c'],
  ['nor do several', '', 'abcba', 'd'],
  ['nor does a third of the same student', '', 'abaa', 'c'],
  ['a wrong one of today, withdrawn and entered anew', '', 'acb', 'd'],
  ['all have one: the second round', '', 'abcd', 'a'],
  ['the second round goes on', '', 'abcdab', 'c'],
  ['also after a third try', '', 'abcdaba', 'c'],
  ['it passes over whoever is absent', '', 'acdac', 'd'],
  ['from its first student on', '', 'abda', 'b'],
  ['also where that is the last of the class', '', 'abcab', 'c'],
  ['a group that has two rounds before the others begin', '', 'ababc', 'd'],
  ['who comes late catches up', '', 'abdabdc', undefined],
  ['and the round goes on behind them', '', 'abdac', 'd'],
  ['a first practice that goes on the next day', 'ab', 'c', 'd'],
  ['whoever was absent, before the class begins again', 'bd', 'a', 'c'],
  ['then the class', 'bd', 'ac', 'd'],
  ['the second practice', 'abcd', 'a', 'b'],
  ['its second student', 'abcd', 'ab', 'c'],
  ['its last one: the next round', 'abbcd', 'abcd', 'a'],
  ['out of order', 'abcd', 'ad', 'b'],
  ['somebody new in the second practice waits for their turn', 'abd', 'a', 'b'],
  ['and does not end it', 'abd', 'abc', 'd'],
  ['a wrong one of an earlier day, entered anew', 'acd', 'b', 'c'],
])('%s: %s | %s', (_, earlier, today, next) => {
  const listed = [...'abcd'].map((refKey) => ({ refKey }) as Pupil)
  const pupilsOf = (keys: string) =>
    [...keys].flatMap((key) => listed.find(({ refKey }) => refKey === key) ?? [])
  expect(turnAfter(listed, pupilsOf(earlier), pupilsOf(today))?.refKey).toBe(next)
})
