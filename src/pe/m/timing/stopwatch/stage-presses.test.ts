/*
 * Feeds made-up fingers to `createStagePresses` and compares the log of actions that it asks for.
 * Each entry in `done` joins an action's name with the `m` of the instant handed over, which shows
 * whose contact counted. `phase` is shared: the presses read it, and the recorded actions may
 * change it.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { testPhone } from '../../../../kit/env/test-env.ts'
import { createStagePresses, type StagePresses } from './stage-presses.ts'
import type { Phase } from './view.ts'

const phone = testPhone()
const { clock } = phone.openTab().env
const at = (m: number) => ({ m, w: m })
let phase: Phase
let done: string[]
let presses: StagePresses

beforeEach(() => {
  done = []
  // Only an action given `then` moves the phase, so a later finger in the same test meets the new
  // one.
  const note = (what: string, then?: Phase) => (instant: { m: number }) => {
    done.push(`${what} ${instant.m}`)
    phase = then ?? phase
  }
  const actions = {
    lap: note('lap'),
    holdLap: (instant: { m: number }) => ({ take: () => note('lap')(instant), drop() {} }),
    go: note('go', 'running'),
    pause: note('pause', 'paused'),
    end: note('end'),
  }
  presses = createStagePresses(clock, () => phase, actions)
})

describe('a finger', () => {
  test.each<[Phase, 'left' | 'right', string[]]>([
    ['idle', 'left', ['go 1']],
    ['idle', 'right', []],
    ['running', 'left', ['lap 1']],
    ['running', 'right', ['pause 1']],
    ['paused', 'left', ['go 1']],
    ['paused', 'right', ['end 1']],
  ])('while %s, on the %s half', (now, side, expected) => {
    phase = now
    presses.down(1, side, at(1))
    presses.up(1, true, at(1))
    expect(done).toEqual(expected)
  })

  test('that scrolls, or lifts elsewhere, starts nothing', () => {
    phase = 'idle'
    presses.down(1, 'left', at(1))
    presses.cancel(1)
    presses.down(2, 'left', at(2))
    presses.up(2, false, at(2))
    expect(done).toEqual([])
  })

  test('on the running clock is a lap wherever it lifts, and if it is taken away, but not if it swipes', () => {
    phase = 'running'
    for (const finger of [1, 2, 3]) presses.down(finger, 'left', at(finger))
    presses.up(1, false, at(1))
    presses.cancel(2)
    presses.swipe(3)
    // The swipe has already forgotten finger 3, so its lift finds nothing to take.
    presses.up(3, true, at(3))
    expect(done).toEqual(['lap 1', 'lap 2'])
  })

  test('held on the right half asks for the end once, as of its contact', async () => {
    phase = 'running'
    presses.down(1, 'right', at(1))
    await phone.clock.advance(599)
    expect(done).toEqual([])
    await phone.clock.advance(1)
    // At 600 ms the long press fired and removed the finger; this lift must not add a pause.
    presses.up(1, true, at(1))
    expect(done).toEqual(['end 1'])
  })
})

test('fingers that overlap each count, and each means what it saw', () => {
  phase = 'running'
  presses.down(1, 'left', at(1))
  presses.down(2, 'left', at(2))
  presses.down(3, 'right', at(3))
  presses.down(4, 'right', at(4))
  // Finger 3 pauses on lifting. Finger 4 touched while running, so its phase no longer matches and
  // it is ignored instead of ending the timing.
  for (const finger of [1, 2, 3, 4]) presses.up(finger, true, at(finger))
  expect(done).toEqual(['lap 1', 'lap 2', 'pause 3'])
})
