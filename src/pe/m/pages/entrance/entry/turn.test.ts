import { expect, test } from 'vitest'
import type { Pupil } from '../work/pupils.ts'
import { turnAfter } from './turn.ts'

/** For each student in the order of the class: `e` is an attempt of an earlier day, `t` one of today. */
type Attempts = readonly [a: string, b: string, c: string, d: string]

test.each<[string, Attempts, saved: string, next: string | undefined]>([
  ['the first practice: whoever has none', ['', '', '', ''], 'a', 'b'],
  ['from the end on to the start', ['', 't', 't', ''], 'd', 'a'],
  ['after a student out of order', ['t', '', '', ''], 'c', 'd'],
  ['a second try in between changes nothing', ['t', 't', '', ''], 'a', 'c'],
  ['a wrong one of today, withdrawn and entered anew', ['t', '', 't', ''], 'b', 'd'],
  ['all have one: the second round', ['t', 't', 't', ''], 'd', 'a'],
  ['the second round goes on', ['tt', 't', 't', 't'], 'b', 'c'],
  ['who has fewer catches up', ['tt', 'tt', '', 'tt'], 'c', undefined],
  ['a first practice that goes on the next day', ['e', 'e', '', ''], 'c', 'd'],
  ['whoever was absent, before the class begins again', ['', 'e', '', 'e'], 'a', 'c'],
  ['then the class', ['t', 'e', '', 'e'], 'c', 'd'],
  ['the second practice', ['e', 'e', 'e', 'e'], 'a', 'b'],
  ['its second student', ['et', 'e', 'e', 'e'], 'b', 'c'],
  ['its last one: the next round', ['et', 'eet', 'et', 'e'], 'd', 'a'],
  ['out of order', ['et', 'e', 'e', 'e'], 'd', 'b'],
  ['somebody new in the second practice waits for their turn', ['e', 'e', '', 'e'], 'a', 'b'],
  ['and does not end it', ['et', 'et', '', 'e'], 'c', 'd'],
  ['a wrong one of an earlier day, entered anew', ['e', '', 'e', 'e'], 'b', 'c'],
])('%s: %j, %s is saved', (_, attempts, saved, next) => {
  const tested = ['a', 'b', 'c', 'd'].map((refKey, at) => {
    const days = [...(attempts[at] ?? '')]
    const today = days.filter((day) => day === 't').length
    return { pupil: { refKey } as Pupil, today, earlier: days.length - today }
  })
  const pupil = tested.find((one) => one.pupil.refKey === saved)?.pupil as Pupil
  expect(turnAfter(pupil, tested)?.refKey).toBe(next)
})
