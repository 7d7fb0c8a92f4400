/*
 * Tests the account channel and the ticket request on top of it, with a bridge that records posted
 * ids and lets the test speak as the phone app. Replies are built from those recorded ids, so a
 * request has to be sent before it can be answered.
 */
import { expect, test, vi } from 'vitest'
import type { PushBridge } from '../env/app-shell.ts'
import { testPhone } from '../env/test-env.ts'
import { accountChannel } from './channel.ts'
import { askForTicket } from './ticket.ts'

function openPage() {
  const phone = testPhone({ now: 1000 })
  const ids: number[] = []
  const before = vi.fn()
  const newBridge = (): PushBridge => ({
    onmessage: before,
    postMessage: (text) => void ids.push(JSON.parse(text).id),
  })
  const page: { bridge: PushBridge | undefined } = { bridge: newBridge() }
  const env = { ...phone.openTab().env, bridge: () => page.bridge }
  const say = (message: object) => page.bridge?.onmessage?.({ data: JSON.stringify(message) })
  return { phone, env, page, newBridge, ids, before, say, channel: accountChannel(env) }
}

test('a reply goes to its asker alone; events and the rest also to the handler that stood there before', () => {
  const { env, channel, ids, before, say } = openPage()
  const [first, second, hear] = [vi.fn(), vi.fn(), vi.fn()]
  channel.onEvent('volumeKey', hear)
  channel.send({ method: 'status' }, first)
  // The channel is kept per `bridge` function, and `env` still has the same one, so this is the
  // channel from above and the two ids differ.
  accountChannel(env).send({ method: 'status' }, second)

  // Carries the id of the first request, yet counts as an event because it has an `event` field,
  // so that request stays open.
  say({ id: ids[0], event: 'volumeKey' })
  say({ event: 'homeSessionInvalidated' })
  say({ id: ids[1], ok: true })
  say({ id: ids[1], ok: false })
  expect(first).not.toHaveBeenCalled()
  expect(second.mock.calls).toEqual([[{ id: ids[1], ok: true }]])
  expect(hear).toHaveBeenCalledTimes(1)
  // Two events and the second reply to `ids[1]`, whose request had already ended. The first reply
  // went to its asker alone.
  expect(before).toHaveBeenCalledTimes(3)
})

test('a request ends once: by its time, by its asker, with its bridge, or because nothing can be posted', async () => {
  const { phone, channel, page, newBridge, ids, say } = openPage()
  const ends: unknown[] = []
  const note = (end: unknown) => ends.push(end)
  channel.send({ method: 'status', waitMs: 8000 }, note)
  // The added call stops the request at once, so it never reports an end, not even a timeout.
  channel.send({ method: 'status', waitMs: 8000 }, note)()
  await phone.clock.advance(8000)
  for (const id of ids) say({ id, ok: true })

  channel.send({ method: 'status' }, note)
  channel.send({ method: 'h5Ticket', endsWithBridge: true }, note)
  // `JSON.parse('')` throws, which makes posting fail. Joining this new bridge comes first, so the
  // ticket request ends as replaced before the new one is refused; the plain status request above
  // just goes on waiting.
  page.bridge = { ...newBridge(), postMessage: () => JSON.parse('') }
  channel.send({ method: 'status' }, note)
  page.bridge = undefined
  channel.send({ method: 'status' }, note)
  expect(ends).toEqual(['timeout', 'bridge replaced', 'refused', 'no bridge'])
})

// The clock stands at 1000, so a ticket that expires at 1001 is still good and one at 1000 is not.
// A plus sign or a length of 8193 also makes the reply a failure.
test.each([
  [{ ok: true, ticket: 'a.B-1_', expiresAt: 1001 }, { ticket: 'a.B-1_' }],
  [{ ok: true, ticket: 'a', expiresAt: 1000 }, { failure: 'failed' }],
  [{ ok: true, ticket: 'a+b', expiresAt: 1001 }, { failure: 'failed' }],
  [{ ok: true, ticket: 'a'.repeat(8193), expiresAt: 1001 }, { failure: 'failed' }],
  [{ ok: false, errorCode: 'ACCOUNT_REJECTED' }, { failure: 'signed out' }],
  [{ ok: false, errorCode: 'SESSION_REVOKED' }, { failure: 'ended' }],
])('reads ticket reply %#', async (reply, result) => {
  const { env, ids, say } = openPage()
  const asking = askForTicket(env)
  say({ id: ids[0], ...reply })
  expect(await asking).toEqual(result)
})
