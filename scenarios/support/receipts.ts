import { expect } from 'vitest'
import type { Phone } from './phone.ts'

/**
 * Comes back to the page until it shows this. A page asks for its receipts at once when it is shown again, and else
 * only a while after a send: for journeys that have to wait for one and are not about that.
 */
export async function lookAgainUntil<Shown>(
  phone: Pick<Phone, 'leave' | 'comeBack'>,
  look: () => Promise<Shown>,
  expected: Shown,
): Promise<void> {
  const lookAgain = async () => {
    await phone.leave()
    await phone.comeBack()
    return look()
  }
  await expect.poll(lookAgain, { timeout: 60_000, interval: 500 }).toEqual(expected)
}
