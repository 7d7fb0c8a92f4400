import { fieldsOf, isMap, textOf } from '../../../../../kit/plain-data.ts'
import type { FinalConfigPayload } from '../../../../final/set-up/request.ts'
import type { OwnerIds, ReceiptState, ResubmitOptions } from '../../../hub/records.ts'
import { formOf, type SetUpForm } from './form.ts'

export const DRAFT_KIND = 'final-config'

/** The request of one class for a new exam. */
export interface FinalConfigDraft {
  form: SetUpForm
  submission: FinalConfigSubmission | null
  /** Stays when a submission is dropped: the computer makes one exam of all requests that carry it. */
  sourceBatchId?: string
}

export interface FinalConfigSubmission {
  state: 'sending' | 'pending' | 'confirmed' | 'local_pending' | ReceiptState
  /** Null until the outbox is known to have it. */
  qid: string | null
  destination: string
  owner: OwnerIds
  payload: FinalConfigPayload
  /** Under which it is handed over, however often. Earlier versions kept none. */
  number?: ResubmitOptions
  /** Why the computer refused it. */
  reason?: string
  batchId?: string
}

export const draftIdOf = (classId: string): string => `class:${classId}`

/** The stored draft, or a new one. */
export function draftOf(stored: unknown, today: string): FinalConfigDraft {
  const { form, submission, sourceBatchId } = fieldsOf(stored)
  return {
    form: formOf(form, today),
    submission: isSubmission(submission) ? submission : null,
    ...(textOf(sourceBatchId) && { sourceBatchId: textOf(sourceBatchId) }),
  }
}

function isSubmission(value: unknown): value is FinalConfigSubmission {
  const { owner, payload } = fieldsOf(value)
  return isMap(owner) && isMap(fieldsOf(payload)['batch'])
}
