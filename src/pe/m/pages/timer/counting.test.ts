/*
 * Checks the countdown and interval timer on a simulated phone whose clock moves only when a test
 * advances it. The cases cover reaching zero, hiding and showing the page, storage that refuses
 * writes, and reloads. The last table checks how typed text becomes a number for each field of the
 * settings.
 */
import { describe, expect, test, vi } from 'vitest'
import { type TestPhone, type TestTab, testPhone } from '../../../../kit/env/test-env.ts'
import type { TimerMode } from '../../timing/timer/state.ts'
import { createCounting } from './counting.ts'
import { fields } from './timer-config.ts'

/**
 * Leaving out the wanted mode lets a stored timer go on; naming one begins afresh with that mode's
 * first settings.
 */
function openCounting(tab: TestTab, wanted?: TimerMode) {
  const onZero = vi.fn()
  return { onZero, counting: createCounting({ env: tab.env, onZero, whileRunning: () => {} }, wanted) }
}

/**
 * The new tab takes over the session of the old one, while the stored timer is found through the
 * phone that both share.
 */
const reload = (phone: TestPhone, tab: TestTab) => {
  tab.close()
  return phone.openTab({ session: tab.session })
}

describe('a countdown', () => {
  test('ends once with a sign, and starts again with what was added', async () => {
    const phone = testPhone()
    const { counting, onZero } = openCounting(phone.openTab(), 'countdown')
    counting.run()
    await phone.clock.advance(10_000)
    counting.extend()
    // The first settings give 30 s and the extension 30 s more. At 10 000 + 49 900 ms the timer is
    // 100 ms short of its end.
    await phone.clock.advance(49_900)
    expect(counting.now.value.ended).toBe(false)
    await phone.clock.advance(1000)
    expect(counting.now.value).toMatchObject({ ended: true, remainingMs: 0 })
    expect(onZero).toHaveBeenCalledOnce()
    expect(counting.actions.value.map(({ type }) => type)).toEqual(['start', 'extend', 'zero'])
    // After the end a press on run is ignored; only a reset or new settings bring a fresh round.
    counting.run()
    expect(counting.now.value.running).toBe(false)
    counting.reset()
    // The added 30 s have become part of the settings, so the new round lasts the full minute.
    expect(counting.config.value).toEqual({ mode: 'countdown', minutes: 1, seconds: 0 })
    expect(counting.now.value).toMatchObject({ remainingMs: 60_000, ended: false })
  })

  test('of nothing never starts', async () => {
    const phone = testPhone()
    const { counting, onZero } = openCounting(phone.openTab(), 'countdown')
    // With a limit of zero a tick only takes a snapshot and does not advance the timer, so no zero
    // is noted and no sign is given.
    counting.set({ mode: 'countdown', minutes: 0, seconds: 0 })
    counting.run()
    await phone.clock.advance(100)
    expect(counting.actions.value).toEqual([])
    expect(onZero).not.toHaveBeenCalled()
  })

  test('goes on unseen, but gives no late sign', async () => {
    const phone = testPhone()
    const tab = phone.openTab()
    const { counting, onZero } = openCounting(tab, 'countdown')
    counting.run()
    tab.hide()
    await phone.clock.advance(10_000)
    tab.show()
    expect(counting.now.value).toMatchObject({ remainingMs: 20_000, running: true, needsReview: true })
    // The 20 s left run out during the 30 s out of sight. The end is found when the timer is
    // rebuilt on return, not in a tick, and only a tick calls onZero.
    tab.hide()
    await phone.clock.advance(30_000)
    tab.show()
    expect(counting.now.value).toMatchObject({ ended: true, running: false })
    expect(onZero).not.toHaveBeenCalled()
  })

  test('that could not be stored is not taken from an older copy', async () => {
    const phone = testPhone()
    const tab = phone.openTab()
    const { counting } = openCounting(tab, 'countdown')
    // The copy stored on opening is of a timer that has not started. Taking it on return would
    // show 30 s standing still, so the state kept in memory has to win: 5 + 5 s gone, 20 s left.
    phone.quota = 0
    counting.run()
    await phone.clock.advance(5000)
    expect(counting.unsaved.value).toBe(true)
    tab.hide()
    await phone.clock.advance(5000)
    tab.show()
    expect(counting.now.value).toMatchObject({ remainingMs: 20_000, running: true })
  })
})

test('interval practice goes through its parts, and outlives a reload unless another timer is asked for', async () => {
  const phone = testPhone()
  const tab = phone.openTab()
  const { counting } = openCounting(tab, 'interval')
  expect(counting.config.value).toEqual({ mode: 'interval', work: 30, rest: 15, groups: 6 })
  counting.run()
  // One second into the first rest, as the work part lasts 30 s. Six groups of work and rest make
  // the 12 parts, and the skip then leads to phase 2.
  await phone.clock.advance(31_000)
  expect(counting.now.value).toMatchObject({ phase: 1, phaseLabel: '休息', totalPhases: 12 })
  counting.skip()
  const next = reload(phone, tab)
  expect(openCounting(next).counting.now.value).toMatchObject({ phase: 2, running: true, needsReview: true })
  const last = openCounting(reload(phone, next), 'countdown').counting
  expect([last.mode.value, last.now.value.running]).toEqual(['countdown', false])
  // Choosing the stopwatch puts the idle timer in place, and saving that one removes the stored
  // entry.
  last.choose('stopwatch')
  expect(phone.storage.has('pe-m-training-timer-v2')).toBe(false)
})

// Minutes drop their fraction while groups go up from 2.5 to 3. Numbers out of range move to the
// nearest bound, as 75 seconds to 59. Text without a number gives the field's own fallback, which
// is 0 for minutes but 30 for work.
test.each([
  ['minutes', '12.7', 12],
  ['minutes', '', 0],
  ['seconds', '75', 59],
  ['work', '', 30],
  ['work', '0', 1],
  ['rest', 'x', 15],
  ['groups', '2.5', 3],
  ['groups', '99', 30],
] as const)('%s: %j is taken as %d', (field, text, value) => {
  expect(fields[field](text)).toBe(value)
})
