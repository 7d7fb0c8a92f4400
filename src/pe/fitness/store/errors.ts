import { fieldsOf } from '../../../kit/plain-data.ts'

/** Refusals for programs, not for teachers: the word is both message and code. */
export type SyncCode =
  | 'CUSTOM_LOOKUP_UNSUPPORTED'
  | 'FITNESS_SYNC_PROTECTED'
  | 'FITNESS_SYNC_STORAGE_FAILED'
  | 'INVALID_SCORE_OPERATION'
  | 'INVALID_SYNC_BINDING'
  | 'INVALID_SYNC_REVISION'
  | 'INVALID_SYNC_RULE_PACKAGE'
  | 'SYNC_AUTHORIZATION_REQUIRED'
  | 'SYNC_BASELINE_CONFIRMATION_REQUIRED'
  | 'SYNC_BINDING_CONFLICT'
  | 'SYNC_BINDING_MISMATCH'
  | 'SYNC_BINDING_NOT_FOUND'
  | 'SYNC_BINDING_TARGET_CHANGED'
  | 'SYNC_BINDING_TARGET_INVALID'
  | 'SYNC_CALCULATOR_UNAVAILABLE'
  | 'SYNC_CORRECTION_STATE_INVALID'
  | 'SYNC_EXEMPT_REVIEW_REQUIRED'
  | 'SYNC_OPERATION_COLLISION'
  | 'SYNC_REVERSAL_TARGET_INVALID'
  | 'SYNC_REVISION_EXHAUSTED'
  | 'SYNC_RULE_PACKAGE_COLLISION'
  | 'SYNC_RULE_PACKAGE_NOT_FOUND'
  | 'SYNC_RULE_VERIFIER_UNAVAILABLE'

/** Words for the teacher that leave a transaction as they are, though they have no code. */
export class Refusal extends Error {}

export function syncError(code: SyncCode, cause?: unknown): Error {
  return Object.assign(new Error(code, cause === undefined ? undefined : { cause }), { code })
}

export function codedError(message: string, code: string): Error {
  return Object.assign(new Error(message), { code })
}

export function demand(holds: unknown, code: SyncCode): asserts holds {
  if (!holds) throw syncError(code)
}

/** The work's result; whatever it throws becomes this code. */
export function failingAs<T>(code: SyncCode, work: () => T): T {
  try {
    return work()
  } catch (error) {
    throw syncError(code, error)
  }
}

/** The platform's own errors have numbers as codes, which mean nothing to a caller. */
export function codeOf(error: unknown): string | undefined {
  const { code } = fieldsOf(error)
  return typeof code === 'string' ? code : undefined
}

export function messageOf(error: unknown): string {
  return String(fieldsOf(error)['message'] ?? error)
}
