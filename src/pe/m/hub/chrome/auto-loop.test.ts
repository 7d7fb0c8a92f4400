/*
 * Checks that the automatic loop sends waiting records and looks for a lost computer by itself,
 * but not too often. Each test pairs a simulated phone with a computer, sets the connection mode
 * or breaks the network, and moves a simulated clock. Counting the requests sent shows whether the
 * loop really asked.
 */
import { expect, test } from 'vitest'
import type { ConnectionMode } from '../records.ts'
import { hubPhone } from '../testing/hub-phone.ts'
import { note } from '../testing/note.ts'
import { createAutoLoop } from './auto-loop.ts'

async function pairedPage() {
  const world = hubPhone()
  const page = await world.pair()
  const { phone } = world
  const asked = (part: string) => phone.network.sent.filter(({ url }) => url.includes(part)).length
  return { ...world, ...page, loop: createAutoLoop(page.tab.env, page.hub), asked }
}

test('a record leaves and is confirmed without anybody pressing anything', async () => {
  const { phone, hub, tab, loop, computer, asked } = await pairedPage()
  loop.start()
  // The network fails first, so the submission cannot go through directly and its record is left
  // for the loop.
  phone.network.trouble = () => ({ request: 'failed' })
  void hub.submission.submit('class_note', note('跑道湿滑')).catch(() => undefined)
  await phone.clock.advance(2000)
  phone.network.trouble = () => undefined
  hub.connection.set('connected')
  // Six steps of 4000 ms give the loop 24 simulated seconds to deliver and confirm.
  for (let tick = 0; tick < 6; tick++) await phone.clock.advance(4000)
  expect(computer.inbox.records()).toMatchObject([{ posts: 1, state: 'committed' }])
  expect(hub.outbox.read()).toEqual([])

  const configs = asked('hub/config')
  // A probe does look in cached mode, so the mode alone would not explain an unchanged count.
  hub.connection.set('cached')
  tab.hide()
  tab.show()
  await phone.clock.advance(1000)
  expect(asked('hub/config')).toBe(configs)
})

test.each<[ConnectionMode, boolean]>([
  ['offline', true],
  ['cached', true],
  ['computer-account', true],
  ['auth', false],
  ['local', false],
  ['connecting', false],
  ['connected', false],
])('looks for a lost computer in mode %s: %s', async (mode, looks) => {
  const { hub, loop, run, asked } = await pairedPage()
  const before = asked('hub/config')
  hub.connection.set(mode)
  expect(await run(loop.probe())).toBe(looks)
  expect(asked('hub/config') > before).toBe(looks)
})

test('rests half a minute between two looks, however they ended', async () => {
  const { hub, loop, run, phone, asked } = await pairedPage()
  phone.network.trouble = () => ({ request: 'failed' })
  hub.connection.set('offline')
  const now = phone.clock.now()
  // The failed look leaves the mode at cached, which also permits looking; the refusal below
  // therefore comes from the rest period.
  expect([await run(loop.probe(now)), hub.connection.now().mode]).toEqual([false, 'cached'])
  phone.network.trouble = () => undefined
  const before = asked('')
  // One millisecond short of 30,000 sends nothing at all; exactly 30,000 is enough.
  expect([await run(loop.probe(now + 29_999)), asked('')]).toEqual([false, before])
  expect(await run(loop.probe(now + 30_000))).toBe(true)
})
