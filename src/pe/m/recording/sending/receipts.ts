import type { RecordState } from '../../../../kit/ui/scores/score-row.tsx'
import type { BusinessReceipt } from '../../hub/records.ts'

/** A record that has left its draft, and the proof that the computer gives for such a record. */
export interface SentRecord {
  qid: string
  type: string
  /** `destination` of the binding that it was made under. */
  destination: string
  /** The id under which it must stand in the computer's books, or those of which one will do; any, unless said. */
  businessId?: string | readonly string[]
}

/**
 * How far a record has come:
 * `local` on the phone, which has no computer; `queued` on the phone, will be sent; `received` at the
 * computer; `committed` in its books, read back; `failed` refused; `unknown` booked, but as something else.
 */
export type Verdict = Exclude<RecordState, 'missing'>

/** It is on its way, and the computer may have news of it. */
export const isWaiting = (verdict: Verdict): boolean => verdict === 'queued' || verdict === 'received'

/** The one reading of a stored receipt, for words, colours and counts alike. */
export function verdictOf(
  { qid, type, destination, businessId }: SentRecord,
  receipt: BusinessReceipt | null,
): Verdict {
  const waiting = destination === 'local' ? 'local' : 'queued'
  if (receipt?.qid !== qid) return waiting
  const ours = receipt.type === type && receipt.destination === destination
  if (receipt.state === 'committed') {
    const booked = (receipt.businessId ?? '').trim()
    const fits = !businessId || [businessId].flat().includes(booked)
    const proven = ours && receipt.readback === true && booked && fits
    return proven ? 'committed' : 'unknown'
  }
  if (!ours) return waiting
  return receipt.state === 'failed' ? 'failed' : 'received'
}
