/*
 * Plays the app's side of lending the volume keys and watches what the page asks, shows and passes
 * on to the stopwatch. `openPage` builds a phone, a tab and a mocked stopwatch, and records each
 * request to arm or disarm. The simulated clock drives replies and the 2-second resync, so a test
 * has to settle or advance it before it looks at their effects.
 */
import { describe, expect, test, vi } from 'vitest'
import { testApp, testPhone } from '../../../../kit/env/test-env.ts'
import { createVolumeKeys } from './volume-keys.ts'

/**
 * An object answers as agreement, a string as the error code of a refusal.
 */
async function openPage(answer: (armed: unknown) => Record<string, unknown> | string = () => ({})) {
  const asked: unknown[] = []
  const app = testApp({
    methods: {
      volumeKeyArm: ({ armed }) => {
        asked.push(armed)
        return answer(armed)
      },
    },
  })
  const phone = testPhone({ app })
  const tab = phone.openTab()
  const page = { active: true }
  const keyboard = new EventTarget()
  const stopwatch = { remoteTap: vi.fn(() => false as const), remoteVolume: vi.fn(() => true) }
  const onHint = vi.fn()
  const onTip = vi.fn()
  const onNotice = vi.fn()
  const before = vi.fn()
  const bridge = tab.env.bridge('peAccount')
  // Set before the keys are created, as a listener that was on the bridge first and must go on
  // hearing events.
  if (bridge) bridge.onmessage = before
  const keys = createVolumeKeys({ env: tab.env, stopwatch, keyboard }, () => page.active, {
    onHint,
    onTip,
    onNotice,
  })
  // Lets the answer to the first request arrive, so tests begin with the keys already taken or
  // refused.
  await phone.clock.settle()
  return { phone, tab, page, keyboard, stopwatch, onHint, onTip, onNotice, before, keys, asked }
}

describe('the volume keys', () => {
  test('are lent while the page can use them, and given back when it is hidden', async () => {
    const { phone, tab, page, onHint, keys, asked } = await openPage()
    expect(onHint).toHaveBeenLastCalledWith('音量键已接管：首次任一键开始；减键计次，加键暂停或继续')
    page.active = false
    keys.sync()
    await phone.clock.settle()
    expect(onHint).toHaveBeenLastCalledWith('点左半区开始或计次；长按右半区结束')
    page.active = true
    // No `sync` is called after the card is active again; the resync has to notice it.
    await phone.clock.advance(2000)
    tab.hide()
    tab.show()
    await phone.clock.advance(2000)
    // In turn: creation, the inactive card, the resync, hiding and showing. The last 2 seconds add
    // nothing, as the wish has not changed.
    expect(asked).toEqual(['true', 'false', 'true', 'false', 'true'])
  })

  test('reach the stopwatch as they are pressed, and everybody else on the bridge hears them too', async () => {
    const { phone, tab, page, stopwatch, before } = await openPage()
    before.mockImplementation(() => {
      // A listener that throws must not keep the key from the stopwatch.
      throw new Error('not mine')
    })
    // Without an `action` the event counts as a press; the release that follows is ignored.
    tab.push({ event: 'volumeKey', key: 'down' })
    tab.push({ event: 'volumeKey', key: 'up', action: 'up' })
    tab.push({ event: 'volumeKey', key: 'up', action: 'down' })
    await phone.clock.settle()
    page.active = false
    tab.push({ event: 'volumeKey', key: 'down' })
    await phone.clock.settle()
    expect(stopwatch.remoteVolume.mock.calls).toEqual([['down'], ['up']])
    // All four events, including the release and the press on an inactive page that the stopwatch
    // does not get.
    expect(before).toHaveBeenCalledTimes(4)
  })

  test.each([
    ['asks again after a refusal', 'PAGE_REJECTED', 3],
    ['never asks a phone again that cannot', 'UNSUPPORTED', 1],
  ])('%s', async (_, code, times) => {
    const { phone, onHint, onNotice, asked } = await openPage(() => code)
    // A refusal forgets the request, so the resync repeats it: at 0, 2000 and 4000 ms, 3 times in
    // all. The notice is still given once. `UNSUPPORTED` ends the asking after the first.
    await phone.clock.advance(4000)
    expect(asked).toHaveLength(times)
    expect(onHint).toHaveBeenCalledTimes(code === 'UNSUPPORTED' ? 1 : 0)
    expect(onNotice).toHaveBeenCalledTimes(code === 'UNSUPPORTED' ? 0 : 1)
  })

  test('have their tip while the app has agreed, and are asked for again when the app is back', async () => {
    const { phone, page, onTip, keys, asked } = await openPage()
    // The wish is the same as before, so a plain `sync` would ask nothing; `renew` forgets the
    // last request first.
    keys.renew()
    await phone.clock.settle()
    expect([asked, onTip.mock.lastCall]).toEqual([['true', 'true'], ['减键计次 · 加键暂停/继续']])
    page.active = false
    keys.sync()
    // Needs no settling: the tip is cleared as the keys are given back, before the app replies.
    expect(onTip).toHaveBeenLastCalledWith('')
  })
})

test('the J key takes a lap, unless it is held down', async () => {
  const { keyboard, stopwatch } = await openPage()
  for (const detail of [{ key: 'J' }, { key: 'j', repeat: true }, { key: 'k' }]) {
    // A plain event gets the fields of a key press assigned. Its target has no `matches`, so it
    // does not count as typing.
    keyboard.dispatchEvent(Object.assign(new Event('keydown'), detail))
  }
  expect(stopwatch.remoteTap).toHaveBeenCalledTimes(1)
})
