import type { MHub } from '../../src/pe/m/hub/mhub-api.ts'
import { openPhone, type Phone, type PhoneOptions } from './phone.ts'

declare const MHUB: MHub

/** A phone that knows its teacher's computer already, for scenarios that are not about pairing. */
export async function openPairedPhone(options: PhoneOptions): Promise<Phone> {
  const phone = await openPhone(options)
  // In the phone's browser, the address that a page is opened at is the pairing.
  if (options.as === 'browser') return phone
  await phone.open('kit-pairing.html')
  await phone.page.evaluate(async (address) => {
    await MHUB.verifyNativeAccount()
    await MHUB.connectComputer(address)
  }, phone.computer.pairingAddress)
  return phone
}
