/*
 * Builds the rows that decided operations leave in sync_inbound, and reads them back as a checked
 * history. inboundRow and auditFields each make a part of a row, and readHistoryEntry holds the
 * stored whole against its own operation and the binding. earlierDecision finds a repeated
 * operation by its key, while readHistory goes through the whole store and keeps the rows of one
 * binding. Conflicts are stored as well but do not count as history.
 */
import { fieldsOf } from '../../../kit/plain-data.ts'
import { canonicalText } from '../../../kit/text/canonical-text.ts'
import type { Reading } from '../store/database.ts'
import { demand, failingAs } from '../store/errors.ts'
import type { AuditState } from './audit-state.ts'
import { type CorrectionBinding, isAddressed } from './binding.ts'
import { GENERATIONS, type Generation } from './generations.ts'
import {
  bindingKey,
  type CorrectionInput,
  type FitnessSyncReceipt,
  inboundKey,
  readOperation,
  type SyncOperation,
  validatedReceipt,
} from './operation.ts'
import { exactly, isTimeStamp } from './values.ts'

/** What a committed operation made of its record. */
export interface Change {
  before: AuditState
  after: AuditState
}

export interface HistoryEntry extends Change {
  operation: SyncOperation
  receipt: FitnessSyncReceipt
  generation: Generation
}

const INVALID = 'SYNC_REVERSAL_TARGET_INVALID'

/**
 * Six fields come from inboundRow and four from auditFields. A field added to either must be added
 * here too, or stored rows no longer match.
 */
const ROW_FIELDS = [
  'key',
  'canonical',
  'operation',
  'receipt',
  'ruleVersion',
  'auditVersion',
  'before',
  'after',
  'compensatesOperationId',
  'committedAt',
] as const

/** What every decided operation leaves, written once and never changed. */
export function inboundRow({ operation, canonical }: CorrectionInput, receipt: unknown, committedAt: string) {
  const key = inboundKey(operation, operation.operationId)
  return { key, canonical, operation, receipt, ruleVersion: operation.ruleVersion, committedAt }
}

/** What a correction adds to that row; a conflict has no change. */
export function auditFields(generation: Generation, operation: SyncOperation, change: Change | null) {
  // With a null change the last three fields are null, but auditVersion is still written.
  return {
    auditVersion: generation.auditVersion,
    before: change && generation.write(change.before),
    after: change && generation.write(change.after),
    compensatesOperationId: change && undoneBy(operation),
  }
}

/** The row of an operation that was decided before. Its id under another text is refused. */
export async function earlierDecision(transaction: Reading, { operation, canonical }: CorrectionInput) {
  const row = await transaction.objectStore('sync_inbound').get(inboundKey(operation, operation.operationId))
  if (row === undefined) return undefined
  // The same id with the same text is a repeat and gets its old row back. If operation 10 was
  // stored with 10.2 and comes again with 9, the texts differ and it is refused.
  demand(fieldsOf(row)['canonical'] === canonical, 'SYNC_OPERATION_COLLISION')
  return fieldsOf(row)
}

/** A stored row, checked in itself and against its binding; null when its operation was not committed. */
export function readHistoryEntry(
  input: CorrectionInput,
  value: unknown,
  binding: CorrectionBinding,
): HistoryEntry | null {
  const row = exactly(value, ROW_FIELDS, INVALID)
  const operation = readOperation(row.operation)
  demand(isAddressed(binding, operation), 'SYNC_BINDING_MISMATCH')
  const receipt = validatedReceipt(input, row.receipt, operation)
  // Has to come before the states are read, because a conflict was stored with null for both.
  if (receipt.status !== 'committed') return null

  const generation = GENERATIONS.find(({ auditVersion }) => auditVersion === row.auditVersion)
  demand(generation, INVALID)
  demand(generation.allows(operation), 'INVALID_SCORE_OPERATION')
  // These columns repeat what the operation already says, so each is worked out again from the
  // operation and compared.
  const isConsistent =
    row.key === inboundKey(operation, operation.operationId) &&
    row.canonical === canonicalText(operation) &&
    row.ruleVersion === operation.ruleVersion &&
    row.compensatesOperationId === undoneBy(operation) &&
    isTimeStamp(row.committedAt)
  demand(isConsistent, INVALID)

  const before = generation.read(row.before)
  const after = generation.read(row.after)
  // Each commit moves the revision by one: an operation based on revision 1 needs a before state
  // at 1, and a receipt and an after state at 2.
  demand(before.revision === operation.baseRevision && receipt.revision === before.revision + 1, INVALID)
  demand(after.revision === receipt.revision, INVALID)
  return { operation, receipt, generation, before, after }
}

/** All committed operations of a binding, in no order. */
export async function readHistory(
  transaction: Reading,
  input: CorrectionInput,
  binding: CorrectionBinding,
): Promise<HistoryEntry[]> {
  const rows = await transaction.objectStore('sync_inbound').getAll()
  const own = rows.filter((row) => belongsTo(binding, fieldsOf(row)['operation']))
  // A null entry becomes an empty list and drops out of flatMap: three rows with one conflict
  // among them give two entries.
  return failingAs(INVALID, () => own.flatMap((row) => readHistoryEntry(input, row, binding) ?? []))
}

export function undoneBy(operation: SyncOperation): string | null {
  return operation.kind === 'reversal' ? operation.payload.compensatesOperationId : null
}

function belongsTo(binding: CorrectionBinding, value: unknown): boolean {
  // Spares readOperation the rows of other entities, since getAll brings the rows of every
  // binding.
  if (fieldsOf(value)['entityId'] !== binding.entityId) return false
  try {
    const operation = readOperation(value)
    return bindingKey(operation) === binding.key && operation.ruleVersion === binding.ruleVersion
  } catch {
    // A single score's row has an operation of another form.
    return false
  }
}
