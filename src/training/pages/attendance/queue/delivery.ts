import type { Training } from '../../../create-training.ts'
import { AttendanceError, type FailureKind, isFinal, kindOfFailure } from './errors.ts'
import type { AttendanceOp, OpsFile } from './ops-file.ts'

export interface Confirmed {
  /** The cloud had booked this operation before. */
  replayed: boolean
  /** It is still in the vault, and the next retry will hear `replayed`. */
  cleanupFailed?: true
}

/** Sends one stored operation. It leaves the file with a matching receipt or a final refusal, and not otherwise. */
export async function deliver(
  { attendanceApi }: Pick<Training, 'attendanceApi'>,
  file: OpsFile,
  { id, payload }: AttendanceOp,
): Promise<Confirmed | AttendanceError> {
  const failure = (kind: FailureKind) =>
    new AttendanceError(kind, { retained: !isFinal(kind), operationId: id })

  async function fail(kind: FailureKind): Promise<AttendanceError> {
    const noted = (op: AttendanceOp) =>
      op.id === id ? { ...op, attempts: op.attempts + 1, lastError: kind } : op
    const bookkeeping = isFinal(kind) ? file.remove(id) : file.change((ops) => ops.map(noted))
    await bookkeeping.catch(() => undefined)
    return failure(kind)
  }

  if (!file.current()) return failure('scope_changed')
  const receipt = await attendanceApi.batchSession(payload, id).catch(kindOfFailure)
  if (typeof receipt === 'string') return fail(receipt)
  if (!file.current()) return failure('scope_changed')
  if (
    receipt.success !== true ||
    receipt.count !== payload.items.length ||
    receipt.session !== payload.session
  ) {
    return fail('receipt_incomplete')
  }
  const replayed = receipt.replayed === true
  return file.remove(id).then(
    () => ({ replayed }),
    () => ({ replayed, cleanupFailed: true }),
  )
}
