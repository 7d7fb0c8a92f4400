/*
 * Checks with a real journal file that bookings wait for one another when the books are slow, and
 * that a restart enters the committed records again before new ones.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { expect, onTestFinished, test } from 'vitest'
import { Refusal } from '../common/refusal.ts'
import { type InboxBooks, openInbox } from './inbox.ts'

const record = (qid: string, data = {}) => ({ qid, type: 'team_record', data })

test('books that answer later get their records one after the other, also at the next start', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'inbox-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  // Replaced by the promise's own `resolve` on the next lines, so the test decides when the slow
  // booking ends.
  let finishSlowOne = () => {}
  const slowOne = new Promise<void>((resolve) => {
    finishSlowOne = resolve
  })
  // Each call opens the same file with fresh books, which is what a restart amounts to.
  const start = () => {
    const entered: string[] = []
    const books: InboxBooks = {
      objection: async () => undefined,
      numberOf: async ({ qid }) => `team:${qid}`,
      async enter({ qid, data }) {
        if (data['slow']) await slowOne
        if (data['cancelled']) throw new Refusal(409, 'SESSION_CANCELLED', '课次已取消')
        entered.push(qid)
      },
    }
    return { entered, inbox: openInbox(join(folder, 'inbox.jsonl'), books, () => new Date()) }
  }

  const first = start()
  first.inbox.take([record('q-1', { slow: true }), record('q-2', { cancelled: true }), record('q-3')])
  // Two runs at once: the second must find nothing left to book, or `entered` would hold a number
  // twice.
  const settled = Promise.all([first.inbox.settle(), first.inbox.settle()])
  await pause(1)
  expect(first.inbox.receipts(['q-1'])).toMatchObject([{ state: 'hub_received' }])
  // The refusal queues behind the slow booking and therefore finds the record committed. The
  // expectation is attached before the booking is released, so the rejection has a handler when it
  // comes.
  const late = expect(first.inbox.refuse('q-1', '太晚了')).rejects.toThrow('已经入账')
  finishSlowOne()
  await late
  await settled
  expect(first.entered).toEqual(['q-1', 'q-3'])
  expect(first.inbox.receipts(['q-2'])).toMatchObject([{ state: 'failed', reason: '课次已取消' }])

  const second = start()
  second.inbox.take([record('q-4')])
  await second.inbox.settle()
  // `q-2` had failed, so the second start does not enter it.
  expect(second.entered).toEqual(['q-1', 'q-3', 'q-4'])
})
