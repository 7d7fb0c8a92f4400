/*
 * Runs `createSending` over a draft and an outbox held in memory: two sends queue up while one
 * record is refused, and a third follows after that, with outbox, stuck text and return value
 * compared each time.
 */
import { expect, test } from 'vitest'
import type { HandOver } from '../recording/sending/hand-over.ts'
import { createSending, type Unsent } from './sending.ts'

test('a record that cannot be handed over holds up its own chain alone, which goes on in order at the next run', async () => {
  let draft = ['a1', 'b1', 'a2', 'b2']
  let full = 'a1'
  const outbox: string[] = []
  const give: HandOver['give'] = async (_, { qid }) => {
    if (qid === full) throw new Error('手机存储已满')
    outbox.push(qid)
    // Saved in the middle of a run, c1 still goes out in that run, because the list is read again
    // after each record.
    if (qid === 'b1') draft.push('c1')
    return { queued: true, qid }
  }
  const unsent = () =>
    draft.map(
      (qid): Unsent => ({
        type: 'final',
        record: { qid, payload: {} } as Unsent['record'],
        meta: {},
        chain: qid.charAt(0),
        given() {
          draft = draft.filter((one) => one !== qid)
        },
      }),
    )
  const { send, stuck } = createSending({ handOver: { give }, checks: { sent() {} } })

  // a1 fails and bars a2 in both runs. The first run already hands over b1, b2 and c1, so the
  // second only tries a1 again.
  expect(await Promise.all([send(unsent), send(unsent)])).toEqual([false, false])
  expect([outbox, stuck.value]).toEqual([['b1', 'b2', 'c1'], '手机存储已满'])
  full = ''
  expect(await send(unsent)).toBe(true)
  expect([outbox.slice(3), stuck.value]).toEqual([['a1', 'a2'], ''])
})
