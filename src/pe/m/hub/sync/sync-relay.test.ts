/*
 * Checks the store of carried boxes on a test phone's storage: which computer is offered which
 * box, what the limits drop, and how odd stored values are read. The table at the end covers the
 * step before that, in which a computer's reply is turned into a box.
 */
import { expect, test } from 'vitest'
import { testPhone } from '../../../../kit/env/test-env.ts'
import { readSyncBox } from './courier.ts'
import { PE_M_SYNC_RELAY as relay } from './sync-relay.ts'

const mine = { ownerScope: '["a1","s1"]' }
const openStorage = () => testPhone().openTab().env.local

test('offers a changed box again, to each computer of the same owner but its own', () => {
  const storage = openStorage()
  const { digest } = relay.remember(storage, 'A', { alg: 'x', data: '1' }, { ...mine, at: 5 })
  relay.remember(storage, 'B', { alg: 'x', data: '2' }, { ...mine, at: 3 })
  relay.remember(storage, 'X', { alg: 'x', data: '3' }, { ownerScope: '["a2","s1"]', at: 1 })
  const pending = (current: string) =>
    relay.pendingFor(storage, current, mine).map(({ deviceId }) => deviceId)
  expect([pending('A'), pending('B'), pending('C')]).toEqual([['B'], ['A'], ['B', 'A']])

  relay.noteSubmission(storage, { source: 'A', digest, receiver: 'B' }, { qid: 'q', at: '', destination: '' })
  relay.markApplied(storage, 'A', digest, 'B')
  // The same data gives the same digest, so B's mark still holds although the time moved from 5 to
  // 6.
  relay.remember(storage, 'A', { alg: 'x', data: '1' }, { ...mine, at: 6 })
  expect([pending('B'), pending('C')]).toEqual([[], ['B', 'A']])
  // New data changes the digest: the old mark no longer matches, and writing the store drops the
  // submission noted for the replaced box.
  relay.remember(storage, 'A', { alg: 'x', data: 'new' }, { ...mine, at: 7 })
  expect(pending('B')).toEqual(['A'])
  expect(relay.read(storage).submitted).toEqual({})
})

test('keeps the six newest boxes and the hundred newest marks', () => {
  const storage = openStorage()
  // The seventh box, of time 70, pushes out 10. The box of time 5 comes last but is the oldest, so
  // it is dropped in the very write that would add it.
  for (const at of [10, 20, 30, 40, 50, 60, 70, 5]) {
    relay.remember(storage, `pc-${at}`, { data: at }, { ...mine, at })
  }
  const kept = relay.summary(storage).map(({ at }) => at)
  expect(kept).toEqual([70, 60, 50, 40, 30, 20])
  for (let n = 0; n <= 100; n++) relay.markApplied(storage, 'pc-70', relay.digest({ data: 70 }), `to-${n}`)
  expect(Object.keys(relay.read(storage).applied)).toHaveLength(100)
})

test('starts anew where the stored value is no store, and keeps what it does not know', () => {
  const storage = openStorage()
  storage.set(relay.KEY, '[1]')
  expect(relay.summary(storage)).toEqual([])
  // The null entry has to be filtered out on reading, since writing takes the digest of each
  // stored box and would throw on it.
  storage.set(relay.KEY, '{"boxes":{"A":null},"later":1}')
  relay.remember(storage, 'B', { data: 1 }, mine)
  expect(JSON.parse(storage.get(relay.KEY) ?? '')).toMatchObject({ boxes: { B: {} }, later: 1 })
})

test.each<[string, unknown, unknown]>([
  ['no box', { ok: false, box: { alg: 'x' } }, undefined],
  ['a box', { ok: true, box: { a: 1 }, entity: '', at: 'soon' }, { box: { a: 1 } }],
  ['a bare box', { alg: 'x', at: '7' }, { box: { alg: 'x', at: '7' }, at: 7 }],
  ['something else', { ok: true, alg: '' }, undefined],
  ['no reply', undefined, undefined],
])('reads %s', (_, reply, expected) => {
  expect(readSyncBox(reply)).toEqual(expected)
})
