import { expect, test } from 'vitest'
import type { OpenTiming, StopwatchRecord } from './record.ts'
import { type StopwatchMountOptions, viewOf } from './view.ts'

const THERE = 'https://localhost/pe/m/entrance.html?c=A'

/** What a page offers that finds a timing of `THERE`, `unplaced` where it has no hub. */
function offerOf(address: string, otherTiming: StopwatchMountOptions['otherTiming'], unplaced = false) {
  const timing = { key: 'run', label: '800米', origin: THERE } as OpenTiming & StopwatchRecord
  const view = viewOf({
    whose: unplaced ? 'detached' : 'own',
    state: unplaced ? { foreignScope: true, unowned: false, detached: true, running: false } : timing,
    unplaced: () => (unplaced ? timing : undefined),
    options: { key: otherTiming === 'lost' ? 'run' : 'jump', ...(otherTiming && { otherTiming }) },
    here: () => new URL(address),
    stoppedHere: false,
  })
  return view.kind === 'otherProject' ? [view.label, view.back, view.aside] : view.kind
}

const BACK = '/pe/m/entrance.html?c=A'

test.each([
  ['is dropped', offerOf(`${THERE}2`, undefined), [undefined, 'discard']],
  ['is gone back to or dropped', offerOf(`${THERE}2`, 'return'), [BACK, 'discard']],
  ['is put aside where there is no hub', offerOf(`${THERE}2`, 'return', true), [BACK, 'archive']],
  ['is only gone back to', offerOf(`${THERE}2`, 'keep'), [BACK, undefined]],
  [
    'is dropped after all where the way back leads nowhere else',
    offerOf(THERE, 'keep'),
    [undefined, 'discard'],
  ],
  ['is dropped where its page has gone', offerOf(THERE, 'lost'), [undefined, 'discard']],
])('another project’s timing %s', (_, offered, offer) => {
  expect(offered).toEqual(['800米', ...offer])
})
