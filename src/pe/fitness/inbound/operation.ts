import { canonicalText } from '../../../kit/text/canonical-text.ts'
import { isUuid } from '../batch/score-provenance.ts'
import { type MeasuredItem, SYNC_CHANGE_ITEMS } from '../items.ts'
import { demand, failingAs } from '../store/errors.ts'
import { exactly, isPackageKey, isRevision, isTestDate, isWorkspaceId } from './values.ts'

/** Which student of which device is meant, and on which computer. */
export interface Parties {
  workspaceId: string
  sourceDeviceId: string
  targetDeviceId: string
  syncUid: string
  entityId: string
}

interface OperationOf<Kind, Payload> extends Parties {
  operationId: string
  kind: Kind
  /** The binding's revision that the sender saw. */
  baseRevision: number
  ruleVersion: string
  payload: Payload & { testDate: string; lessonId: string }
}

export type ScoreOperation = OperationOf<'score', { item: MeasuredItem; value: number; unit: string }>

/** What changes one item: a new result, or its removal. */
export type ItemOperation = ScoreOperation | OperationOf<'delete', { item: MeasuredItem }>

export type Reversal = OperationOf<'reversal', { compensatesOperationId: string }>

export type SyncOperation = ItemOperation | Reversal

/** How an operation ended, once and for all. */
export interface FitnessSyncReceipt {
  operationId: string
  targetDeviceId: string
  status: 'committed' | 'conflict' | 'rejected'
  revision: number
}

export interface Outcome {
  receipt: FitnessSyncReceipt
  /** It was decided before, and nothing was written now. */
  replayed: boolean
}

/** An operation with its caller's two checks. They run inside transactions and must answer at once. */
export interface CorrectionInput<Operation = SyncOperation> {
  operation: Operation
  canonical: string
  /** Only `true` allows. */
  authorizeBinding(binding: object, canonical?: string): unknown
  /** Gives the receipt to keep, or throws. */
  validateReceipt(receipt: unknown): unknown
}

export const PARTIES = ['workspaceId', 'sourceDeviceId', 'targetDeviceId', 'syncUid', 'entityId'] as const

const INVALID = 'INVALID_SCORE_OPERATION'

const OPERATION_FIELDS = [
  'operationId',
  ...PARTIES,
  'kind',
  'baseRevision',
  'ruleVersion',
  'payload',
] as const

const PAYLOAD_FIELDS: ReadonlyMap<unknown, readonly string[]> = new Map([
  ['score', ['item', 'value', 'unit', 'testDate', 'lessonId']],
  ['delete', ['item', 'testDate', 'lessonId']],
  ['reversal', ['compensatesOperationId', 'testDate', 'lessonId']],
])

export function bindingKey({ workspaceId, targetDeviceId, entityId }: Parties): string {
  return `${workspaceId}|${targetDeviceId}|${entityId}`
}

export function inboundKey({ workspaceId, targetDeviceId }: Parties, operationId: string): string {
  return `${workspaceId}|${targetDeviceId}|${operationId}`
}

export function arePartiesValid(fields: Record<keyof Parties, unknown>): boolean {
  return PARTIES.every((name) => (name === 'workspaceId' ? isWorkspaceId : isUuid)(fields[name]))
}

/** A checked copy of an operation. */
export function readOperation(value: unknown): SyncOperation {
  const fields = exactly(value, OPERATION_FIELDS, INVALID)
  const { operationId, kind } = fields
  const names = PAYLOAD_FIELDS.get(kind)
  demand(names && isUuid(operationId) && arePartiesValid(fields), INVALID)
  demand(isRevision(fields.baseRevision) && isPackageKey(fields.ruleVersion), INVALID)

  const payload = exactly(fields.payload, names, INVALID)
  const { item, value: result, compensatesOperationId: undone, testDate, lessonId } = payload
  demand(isUuid(lessonId) && isTestDate(testDate), INVALID)
  if (kind === 'reversal') demand(isUuid(undone) && undone !== operationId, INVALID)
  else
    demand(
      SYNC_CHANGE_ITEMS.some((known) => known === item),
      INVALID,
    )
  if (kind === 'score') demand(Number.isFinite(result), INVALID)
  return { ...fields, payload } as SyncOperation
}

/** A checked copy of what a caller hands in; its text is that of exactly this operation. */
export function readInput(value: unknown): CorrectionInput {
  const input = exactly(value, ['operation', 'canonical', 'authorizeBinding', 'validateReceipt'], INVALID)
  demand(typeof input.authorizeBinding === 'function' && typeof input.validateReceipt === 'function', INVALID)
  const operation = readOperation(input.operation)
  demand(failingAs(INVALID, () => canonicalText(operation)) === input.canonical, INVALID)
  return { ...input, operation } as CorrectionInput
}

/** The store has no rule of its own about who may write: it asks its caller. */
export function authorize(input: Omit<CorrectionInput, 'operation'>, binding: object): void {
  const code = 'SYNC_AUTHORIZATION_REQUIRED'
  const answer = failingAs(code, () => input.authorizeBinding(Object.freeze({ ...binding }), input.canonical))
  demand(answer === true, code)
}

export function receiptFor(
  { operationId, targetDeviceId }: SyncOperation,
  status: 'committed' | 'conflict',
  revision: number,
): FitnessSyncReceipt {
  return { operationId, targetDeviceId, status, revision }
}

/** What the caller makes of a receipt, new or stored, as long as that is a receipt of this operation. */
export function validatedReceipt(
  input: CorrectionInput,
  value: unknown,
  operation = input.operation,
): FitnessSyncReceipt {
  const code = 'FITNESS_SYNC_STORAGE_FAILED'
  const answer = failingAs(code, () => input.validateReceipt(value))
  const receipt = exactly(answer, ['operationId', 'targetDeviceId', 'status', 'revision'], code)
  demand(
    receipt.operationId === operation.operationId && receipt.targetDeviceId === operation.targetDeviceId,
    code,
  )
  demand(
    ['committed', 'conflict', 'rejected'].some((status) => status === receipt.status),
    code,
  )
  demand(isRevision(receipt.revision), code)
  return receipt as FitnessSyncReceipt
}

/** The revision that a committed operation leaves. */
export function nextRevision(revision: number): number {
  demand(revision < Number.MAX_SAFE_INTEGER, 'SYNC_REVISION_EXHAUSTED')
  return revision + 1
}
