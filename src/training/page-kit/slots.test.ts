/*
 * Checks how the slots treat work that overlaps or ends late, using promises that the tests settle
 * by hand.
 */
import { expect, test } from 'vitest'
import { createLoadSlot, createWriteSlot } from './slots.ts'

function later() {
  let give: (value: string) => void = () => {}
  // The executor runs at once, so `give` is already the real resolver when it is returned.
  const promise = new Promise<string>((resolve) => {
    give = resolve
  })
  return { work: () => promise, give }
}

test('only the newest read applies, and a failed one leaves the last value', async () => {
  const slot = createLoadSlot<string>(() => true)
  const slow = later()
  const first = slot.load(slow.work)
  await slot.load(async () => 'new')
  // The first read ends last: its number is 1 while the newest is 2, so `old` is dropped.
  slow.give('old')
  await first
  await slot.load(() => Promise.reject(new Error('断网')))
  expect(slot.state.value).toEqual({ value: 'new', error: new Error('断网'), loading: false })
})

test('a second write is refused, and nothing arrives once the scope has changed', async () => {
  let holds = true
  const load = createLoadSlot<string>(() => holds)
  const write = createWriteSlot(() => holds)
  const reply = later()
  const [reading, writing] = [load.load(reply.work), write.run(reply.work)]
  expect(await write.run(async () => 'second')).toBeUndefined()
  // Both pieces of work still finish, but neither result is handed on, and `busy` is released all
  // the same.
  holds = false
  reply.give('of the other school')
  await reading
  expect([await writing, load.state.value.value, write.busy.value]).toEqual([undefined, undefined, false])
})
