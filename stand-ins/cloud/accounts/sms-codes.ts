/*
 * Issues six-digit codes for a phone number and a purpose, and accepts each of them once. Sending
 * replaces the earlier code for the same pair, so a pair has one row at most. Age is judged on
 * reading: an expired code is passed over, not deleted.
 */
import { Refusal } from '../../common/refusal.ts'
import type { World } from '../ground/route.ts'
import { isSameSecret, newCode, newSecret } from '../ground/secrets.ts'
import { fleetingTable } from '../ground/store.ts'

export const purposes = ['register', 'reset', 'recover', 'bind', 'migrate'] as const
type Purpose = (typeof purposes)[number]

export interface SmsCode {
  /** The challenge. */
  id: string
  phone: string
  purpose: Purpose
  code: string
  sentAt: number
}

const smsCodes = fleetingTable<SmsCode>('sms')

const LIFE_MS = 300_000
const COOLDOWN_SECONDS = 60

/** No message leaves this cloud: its control page stands for the phone that gets it. */
export function sendSmsCode({ db, now }: World, phone: string, purpose: Purpose): object {
  const isSame = (sms: SmsCode) => sms.phone === phone && sms.purpose === purpose
  const earlier = db(smsCodes).find(isSame)
  // The wait holds for each number and purpose apart. A second request after 59 seconds is
  // refused, one after 60 replaces the code, and a code for another purpose can go out at once.
  if (earlier && now < earlier.sentAt + COOLDOWN_SECONDS * 1000) {
    throw new Refusal(429, 'REQUEST_LIMITED', '操作较频繁，请稍后重试')
  }
  db(smsCodes).removeWhere(isSame)
  const { id } = db(smsCodes).put({
    id: newSecret(),
    phone,
    purpose,
    code: newCode('0123456789', 6),
    sentAt: now,
  })
  return { challengeId: id, expiresAt: now + LIFE_MS, retryAfterSeconds: COOLDOWN_SECONDS }
}

/** The codes that can still be used, oldest first. */
export function liveSmsCodes({ db, now }: World): SmsCode[] {
  return db(smsCodes).where(({ sentAt }) => now < sentAt + LIFE_MS)
}

export function spendSmsCode(
  world: World,
  purpose: Purpose,
  proof: { challengeId: string; phone: string; code: string },
): void {
  const sms = liveSmsCodes(world).find(({ id }) => id === proof.challengeId)
  // An unknown or expired challenge leaves `sms` undefined, and its missing phone equals no
  // string, so it fails here as well. A failed try removes nothing.
  if (sms?.phone !== proof.phone || sms.purpose !== purpose || !isSameSecret(sms.code, proof.code)) {
    throw new Refusal(422, 'CODE_INVALID', '验证码无效或已过期')
  }
  world.db(smsCodes).remove(sms.id)
}
