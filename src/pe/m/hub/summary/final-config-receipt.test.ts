/*
 * Follows a final configuration request from submission to its booked receipt, and checks which
 * requests and answers are refused on the way. `sent` leaves each test with a paired phone and one
 * request that the computer has received but not booked; the tests then let it be booked, add a
 * second request or replace the computer's answer.
 */
import { expect, test } from 'vitest'
import { stablePair } from '../link/stable-pair.ts'
import type { ReceiptRow } from '../records.ts'
import { hubPhone } from '../testing/hub-phone.ts'
import { refreshFinalConfigReceipt } from './final-config-receipt.ts'
import { findFinalConfigSubmission } from './final-config-request.ts'

const SOURCE = 'final-2026-spring'

const request = {
  version: 1,
  operation: 'create',
  sourceBatchId: SOURCE,
  classId: 'c503',
  className: '五年级3班',
  batch: { name: '期末', date: '2026-09-07', items: [{ name: '跳绳', kind: 'raw', unit: 'count' }] },
}

async function sent() {
  const world = hubPhone()
  const { computer, run } = world
  // Keeps the request at `hub_received`, so that each test decides when, or whether, it is booked.
  computer.books = false
  const { hub } = await world.pair()
  const { qid = '' } = await run(hub.submission.submit('final_config', request))
  const binding = await run(stablePair(hub))
  if (!binding) throw new Error('The phone is not paired')
  const refresh = (given: string | null = null, mine = binding) =>
    run(refreshFinalConfigReceipt(hub, given, SOURCE, mine))
  return { ...world, hub, qid, binding, refresh }
}

test('a request whose number was lost is found again and followed into the books', async () => {
  const { hub, qid, computer, refresh } = await sent()
  expect(findFinalConfigSubmission(hub, SOURCE)).toEqual({ qid, state: 'hub_received' })
  expect(findFinalConfigSubmission(hub, '-final-2026')).toBeNull()
  await computer.inbox.settle()
  expect(await refresh()).toMatchObject({ qid, state: 'committed', readback: true })
  expect(findFinalConfigSubmission(hub, SOURCE)).toEqual({ qid, state: 'committed' })
})

test('two requests for one batch, another pairing and another number are refused without asking', async () => {
  const { hub, run, phone, refresh, binding } = await sent()
  await run(hub.submission.submit('final_config', request))
  // Compared again at the end: the three refusals must come from the phone's own records, without
  // a single network request.
  const asked = phone.network.sent.length
  await expect(refresh()).rejects.toThrow('原项目提交编号不唯一，请核对原件')
  await expect(refresh('q-unknown')).rejects.toThrow('找不到同一原项目提交，原件仍保留')
  await expect(refresh(null, { ...binding, tokenDigest: '0'.repeat(64) })).rejects.toThrow(
    '教师账号或原电脑配对已变化，项目原件仍保留',
  )
  expect(phone.network.sent.length).toBe(asked)
})

test('an answer about something else changes nothing, and no answer is none', async () => {
  const { hub, qid, computer, refresh } = await sent()
  // Each given row replaces the defaults for number and type, and no arguments at all mean an
  // empty list of receipts.
  const answer = (...rows: Partial<ReceiptRow>[]) => {
    computer.inbox.receipts = () => rows.map((row) => ({ qid, type: 'final_config', ...row }) as ReceiptRow)
    return refresh(qid)
  }
  const booked = {
    state: 'committed',
    readback: true,
    businessId: `final-config:phone-final-${SOURCE}`,
  } as const
  const differs = '原电脑项目回执与本机原件不一致'
  await expect(answer({ ...booked, businessId: 'final-config:phone-final-other' })).rejects.toThrow(differs)
  // The same valid row twice is refused as well, because an answer must be unambiguous.
  await expect(answer(booked, booked)).rejects.toThrow(differs)
  expect(await answer()).toBeNull()
  expect(hub.receipts.get(qid)?.state).toBe('hub_received')
  expect(await answer(booked)).toMatchObject({ state: 'committed' })
  // Once `committed` is stored, an answer that falls back to `hub_received` is refused.
  await expect(answer({ state: 'hub_received' })).rejects.toThrow(differs)
})
