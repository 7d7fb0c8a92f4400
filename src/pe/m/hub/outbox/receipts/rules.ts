import type { ReceiptRow, ReceiptState } from '../../records.ts'

export const RECEIPT_STATES: readonly ReceiptState[] = ['hub_received', 'failed', 'committed']

export function isNoText(value: unknown): boolean {
  return typeof value !== 'string' || value.trim() === ''
}

/** The row without a reason that could not be shown. */
export function withPlainReason(row: ReceiptRow): ReceiptRow {
  const { reason, ...rest } = row
  return typeof reason === 'string' ? row : rest
}

/** Booked, read back from the computer's books, and findable there. */
export function isProven(
  row: Pick<ReceiptRow, 'state' | 'readback' | 'businessId'> | null | undefined,
): boolean {
  return row?.state === 'committed' && row.readback === true && !isNoText(row.businessId)
}
