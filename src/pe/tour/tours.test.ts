/*
 * Checks the tour texts against the reading time, the seen record against older stored shapes, and
 * the card's position against worked boxes. The record runs on a map in place of browser storage,
 * and the other checks call plain functions, so no page is needed.
 */
import { expect, test } from 'vitest'
import { PE_TOUR_CONTENT } from './pe-tour-content.ts'
import { placeCard } from './place.ts'
import { readingSeconds } from './reading-time.ts'
import { createSeenRecord, KEY } from './seen-record.ts'

test('every step can be read in three to six seconds', () => {
  const steps = Object.entries(PE_TOUR_CONTENT).flatMap(([key, tour]) =>
    tour.steps.map((step) => ({ key, step })),
  )
  // Three to six seconds means 18 to 106 characters without the title. Comparing with an empty
  // list makes a failure name the steps at fault.
  expect(steps.filter(({ step }) => readingSeconds(step) < 3 || readingSeconds(step) > 6)).toEqual([])
  // Four characters take 1200 + 4 * 45 = 1380 ms, below the 1400 that start a countdown.
  expect(readingSeconds({ t: '', d: '四个字符' })).toBe(0)
})

test.each([
  ['nothing', null, false],
  ['this revision', { seen: { home: 1 }, revisions: { home: '20261001' } }, true],
  ['an earlier revision', { seen: { home: 1 }, revisions: { home: '20250901' } }, false],
  ['a record from before revisions', { home: 1 }, false],
  ['something else', [1], false],
])('a tour counts as seen only in its present revision: %s', (_, stored, seen) => {
  const texts = new Map([[KEY, JSON.stringify(stored)]])
  const record = createSeenRecord({
    get: (key) => texts.get(key) ?? null,
    set: (key, text) => void texts.set(key, text),
  })
  expect(record.seen('home')).toBe(seen)
  // Marking one tour must not change the answer for another, whatever was stored before.
  record.mark('team')
  expect([record.seen('home'), record.seen('team')]).toEqual([seen, true])
})

test.each([
  ['below', { left: 400, top: 100, width: 200, height: 50 }, undefined, { left: 350, top: 164 }],
  ['to the right', { left: 400, top: 300, width: 200, height: 50 }, 'right', { left: 614, top: 225 }],
  [
    'over the target where there is no room',
    { left: 0, top: 20, width: 60, height: 30 },
    'top',
    { left: 12, top: 12 },
  ],
  ['in the middle without a target', undefined, 'left', { left: 350, top: 300 }],
] as const)('the card stands %s', (_, target, side, place) => {
  // Below: left is 400 + (200 - 300) / 2 = 350, top is 100 + 50 + 14 = 164.
  expect(placeCard(target, side, { width: 300, height: 200 }, { width: 1000, height: 800 })).toEqual(place)
})
