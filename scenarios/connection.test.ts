/*
 * Pairs a phone as app and as browser, then checks the account, reads the configuration and
 * submits one note, which the computer must hold once, without polling, when the page's call
 * returns.
 */
import { expect, test } from 'vitest'
import type { MHub } from '../src/pe/m/hub/mhub-api.ts'
import { openPairedPhone } from './support/pairing.ts'

declare const MHUB: MHub

test.each(['app', 'browser'] as const)('paired %s', async (as) => {
  const phone = await openPairedPhone({ as })
  await phone.open('kit-pairing.html')
  const r = await phone.page.evaluate(async () => {
    await MHUB.verifyNativeAccount()
    const c = await MHUB.getConfig()
    const s = await MHUB.submit('class_note', { text: 'x' })
    return [c.students?.length, MHUB.connection(), s]
  })
  console.log(r)
  expect(phone.computer.received()).toHaveLength(1)
})
