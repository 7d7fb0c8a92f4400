/*
 * Plays out the order of turns for a class of four, with attempts written as strings of letters.
 * Each row gives the attempts of earlier days, those of today and who should follow; the last
 * letter of today is the attempt just saved.
 */
import { expect, test } from 'vitest'
import type { Pupil } from '../work/pupils.ts'
import { turnAfter } from './turn.ts'

/**
 * Shared by all rows, because `turnAfter` compares pupils by identity and copies would never
 * match.
 */
const CLASS = [...'abcd'].map((refKey) => ({ refKey }) as Pupil)

/** A letter is an attempt of that student. */
test.each<[string, earlier: string, today: string, next: string | undefined]>([
  ['the first practice: whoever has none', '', 'a', 'b'],
  ['after a student out of order', '', 'ac', 'd'],
  ['from the end on to the start', '', 'acd', 'b'],
  ['a second try in between changes nothing', '', 'aba', 'c'],
  ['nor do two', '', 'abcba', 'd'],
  ['a wrong one, withdrawn and entered anew', '', 'acb', 'd'],
  ['all have one: the second round', '', 'abcd', 'a'],
  ['a third try in between', '', 'abcdaba', 'c'],
  ['the second round passes over whoever is absent', '', 'acdac', 'd'],
  ['also where that is the last of the class', '', 'abcab', 'c'],
  ['whoever comes late catches up', '', 'abdabdc', undefined],
  ['a first practice that goes on the next day', 'ab', 'c', 'd'],
  ['whoever was absent, before the class begins again', 'bd', 'a', 'c'],
  ['then the class', 'bd', 'ac', 'd'],
  ['the second practice', 'abcd', 'a', 'b'],
  ['out of order', 'abcd', 'ad', 'b'],
  ['its last one: the next round', 'abbcd', 'abcd', 'a'],
  ['somebody new in the second practice waits for their turn', 'abd', 'a', 'b'],
  ['and does not end it', 'abd', 'abc', 'd'],
  ['a wrong one of an earlier day, entered anew', 'acd', 'b', 'c'],
])('%s: %s | %s', (_, earlier, today, next) => {
  // Keeps order and repeats: "aba" becomes three attempts, two of them by the same object.
  const pupilsOf = (keys: string) => [...keys].flatMap((key) => CLASS.filter(({ refKey }) => refKey === key))
  const [saved] = pupilsOf(today.slice(-1)) as [Pupil]
  // The saved attempt is cut off from today, since `turnAfter` counts it itself. For "ac", c is
  // saved after a, and d is expected.
  expect(turnAfter(saved, CLASS, pupilsOf(earlier), pupilsOf(today.slice(0, -1)))?.refKey).toBe(next)
})
