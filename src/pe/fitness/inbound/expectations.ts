import { canonicalText } from '../../../kit/text/canonical-text.ts'
import { demand, failingAs } from '../store/errors.ts'
import { type BindingRequest, REQUEST_FIELDS, readRequest } from './bind-correction.ts'
import { bindingFor, isAddressed } from './binding.ts'
import type { SyncOperation } from './operation.ts'
import { exactly, isFilledText } from './values.ts'

/** The canonical texts of what a caller saw when it chose its target. */
export interface Seen {
  record: string
  batch: string
  binding: string
}

/** The binding that a first score brings along. */
export interface FirstContact extends BindingRequest {
  seen: Omit<Seen, 'binding'>
}

const INVALID = 'INVALID_SYNC_BINDING'
const LONGEST_TEXT = 2 * 1024 * 1024

export function readFirstContact(value: unknown, operation: SyncOperation): FirstContact {
  const fields = exactly(value, [...REQUEST_FIELDS, 'expectedRecord', 'expectedBatch'], INVALID)
  const request = readRequest(fields)
  demand(operation.kind === 'score' && operation.baseRevision === 0, INVALID)
  demand(isAddressed(request.binding, operation), INVALID)
  return {
    ...request,
    seen: { record: seenText(fields.expectedRecord), batch: seenText(fields.expectedBatch) },
  }
}

/** What the sender of a confirmed score saw; the binding in it is the one that the score is based on. */
export function readSeen(value: unknown, operation: SyncOperation): Seen {
  demand(operation.kind === 'score', 'INVALID_SCORE_OPERATION')
  const fields = exactly(value, ['record', 'batch', 'binding'], INVALID)
  const seen = {
    record: seenText(fields.record),
    batch: seenText(fields.batch),
    binding: seenText(fields.binding),
  }
  const row = failingAs<unknown>('INVALID_SCORE_OPERATION', () => JSON.parse(seen.binding))
  const binding = bindingFor(row, operation)
  demand(binding.revision === operation.baseRevision && canonicalText(binding) === seen.binding, INVALID)
  return seen
}

export function demandUnchanged(value: object | undefined, seen: string): void {
  demand(value && canonicalText(value) === seen, 'SYNC_BINDING_TARGET_CHANGED')
}

function seenText(text: unknown): string {
  demand(isFilledText(text) && text.length <= LONGEST_TEXT, INVALID)
  return text
}
