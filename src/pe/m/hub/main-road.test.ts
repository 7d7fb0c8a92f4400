/*
 * Follows one class note from pairing to its final receipt on a simulated phone and computer, once
 * with the platform's digests and locks and once with the program's own.
 */
import { expect, test } from 'vitest'
import { hubPhone } from './testing/hub-phone.ts'
import { note } from './testing/note.ts'

test.each([
  ['the platform', true],
  ['own', false],
])(
  'pairs, sends, follows the receipt, and lets the record go, with %s digests and locks',
  async (_, secure) => {
    const { pair, run, computer } = hubPhone({ secure })
    const { hub } = await pair()
    expect(hub.connection.now().label).toBe('已连接电脑')
    // With this off, the reply stops at `hub_received`, and the record must stay in the outbox
    // until a refresh finds it committed.
    computer.books = false
    const reply = await run(hub.submission.submit('class_note', note('跑道湿滑')))
    expect(reply).toMatchObject({ ok: true, state: 'hub_received' })
    expect(hub.outbox.read()).toHaveLength(1)
    await computer.inbox.settle()
    await run(hub.refresh.refreshKnown())
    expect(hub.receipts.get(reply.qid ?? '')).toMatchObject({ state: 'committed', readback: true })
    expect(hub.outbox.read()).toEqual([])
    expect(computer.inbox.records()).toHaveLength(1)
  },
)
