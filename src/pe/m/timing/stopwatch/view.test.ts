/*
 * Checks what `viewOf` offers for a timing that belongs elsewhere, and when `isOfOtherClass` tells
 * two classes apart. `offerOf` builds the state for one case and boils the view down to label, way
 * back and whether it may be given up.
 */
import { expect, test } from 'vitest'
import type { OpenTiming, StopwatchRecord } from './record.ts'
import { type StopwatchMountOptions, viewOf } from './view.ts'
import { isOfOtherClass } from './way-back.ts'

const THERE = 'https://localhost/pe/m/entrance.html?c=A'

type Offer = StopwatchMountOptions['otherTiming']

/** What a page offers that finds a timing of `THERE`. */
function offerOf(address: string, otherTiming: Offer, foreign?: 'unplaced' | 'detached') {
  const timing = { key: 'run', label: '800米', origin: THERE } as OpenTiming & StopwatchRecord
  const view = viewOf({
    whose: foreign ? 'detached' : 'own',
    state: foreign ? { foreignScope: true, unowned: false, detached: true, running: false } : timing,
    // `viewOf` asks this only for a foreign state; an unplaced timing then gets the page's own
    // offer, a detached one never a way back.
    detached: () => ({ timing, isUnplaced: foreign === 'unplaced' }),
    options: { key: otherTiming === 'lost' ? 'run' : 'jump', ...(otherTiming && { otherTiming }) },
    here: () => new URL(address),
    stoppedHere: false,
  })
  // Any other kind comes back as a bare string, which fails the comparison.
  return view.kind === 'otherProject' ? [view.label, view.back, view.mayGiveUp] : view.kind
}

const BACK = '/pe/m/entrance.html?c=A'

// `THERE` with a 2 appended is another address on the same site, so a way back exists; at `THERE`
// itself even `keep` must allow dropping.
test.each([
  ['is dropped', offerOf(`${THERE}2`, undefined), [undefined, true]],
  ['is gone back to or dropped', offerOf(`${THERE}2`, 'return'), [BACK, true]],
  ['is so also where there is no hub', offerOf(`${THERE}2`, 'return', 'unplaced'), [BACK, true]],
  ['is only gone back to', offerOf(`${THERE}2`, 'keep'), [BACK, false]],
  ['of another team or computer is dropped', offerOf(`${THERE}2`, 'keep', 'detached'), [undefined, true]],
  ['is dropped after all where the way back leads nowhere else', offerOf(THERE, 'keep'), [undefined, true]],
  ['is dropped where its page has gone', offerOf(THERE, 'lost'), [undefined, true]],
])('another project’s timing %s', (_, offered, offer) => {
  expect(offered).toEqual(['800米', ...offer])
})

test.each([
  ['another class', 'final.html?c=B', true],
  ['an earlier lesson of the same class', 'class.html?c=A&lesson=2', false],
  ['a team', 'team.html?mode=local', false],
])('whether a timing of %s is another class’s', (_, page, isOther) => {
  // The page is the timing's origin here; without a `c` it belongs to no class.
  expect(isOfOtherClass(new URL(page, THERE).href, new URL(THERE))).toBe(isOther)
})
