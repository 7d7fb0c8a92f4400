/*
 * Opens two tabs on one phone and has both submit 50 class notes at the same moment, once for each
 * value of the insecure flag. The computer's booking is held until both loops are done, then
 * released, and a poll in the first tab drains the queue. The computer's own list of received
 * records then decides the result.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { MHub } from '../../src/pe/m/hub/mhub-api.ts'
import { openPhone } from '../support/phone.ts'

declare const MHUB: MHub

const handOverFifty = (tab: Page, name: string) =>
  tab.evaluate(async (name) => {
    for (let n = 0; n < 50; n++) {
      const note = {
        version: 1,
        kind: 'summary',
        classId: '',
        className: '五年级3班',
        date: '2026-09-07',
        text: `${name}-${n}`,
      }
      await MHUB.submit('class_note', note, null, undefined, true)
    }
  }, name)

test.each([
  ['secure', false],
  ['insecure', true],
])('two %s tabs hand over 50 records each at once, and each is booked once', async (_, insecure) => {
  const phone = await openPhone({ as: 'browser', insecure })
  const { page, computer } = phone
  const other = await phone.newTab()
  for (const tab of [page, other]) await phone.open('rollcall.html', tab)
  // Nothing is booked before all are in the outbox, so that equal places meet there.
  computer.control.commitAfter(null)
  await Promise.all([handOverFifty(page, '一'), handOverFifty(other, '二')])
  computer.control.commitAfter(0)

  const left = () =>
    page.evaluate(async () => {
      // The count is taken before the receipts are refreshed, so zero shows up on a later poll. A
      // failed refresh is swallowed and simply tried again.
      await MHUB.flushQueue()
      const qids = MHUB.queueSummary().map(({ qid }) => qid)
      await MHUB.refreshReceipts(qids).catch(() => undefined)
      return qids.length
    })
  await expect.poll(left, { timeout: 60_000 }).toBe(0)
  const booked = computer.received().filter(({ state }) => state === 'committed')
  // Texts run from 一-0 to 二-49. A length of 100 rules out losses and doubles in the bookings, and
  // 100 distinct texts show that no note stands in for another.
  expect([booked.length, new Set(booked.map(({ data }) => data['text'])).size]).toEqual([100, 100])
})
