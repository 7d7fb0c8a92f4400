/*
 * Makes matching test data for the inbound side of fitness syncing: a binding and the operations
 * that refer to it. The shared identifiers are spread into both, so an operation fits its binding
 * by construction, while the lesson lands at the top of the binding but inside the payload of an
 * operation. `allowed` then adds callbacks that let everything pass.
 */
import { canonicalText } from '../../../../kit/text/canonical-text.ts'
import type { RecordKey } from '../../record.ts'

/**
 * Pads a small number into a well-formed id, so 1001 ends in `000000001001` and equal numbers give
 * equal ids.
 */
const uuid = (n: number) => `00000000-0000-4000-8000-${String(n).padStart(12, '0')}`

/** Another device, with the binding of one student of the batch `b1` and the operations that it sends. */
export function sender(ruleVersion: string, recordPk: RecordKey | undefined, student = 0) {
  const devices = { workspaceId: 'school', sourceDeviceId: uuid(1), targetDeviceId: uuid(2) }
  const parties = { ...devices, syncUid: uuid(3), entityId: uuid(1000 + student) }
  const lesson = { lessonId: uuid(4), testDate: '2026-09-07' }
  const send = (id: number, baseRevision: number, kind: string, payload: object) => {
    const operation = {
      operationId: uuid(id),
      ...parties,
      kind,
      baseRevision,
      ruleVersion,
      payload: { ...payload, ...lesson },
    }
    return { operation, canonical: canonicalText(operation) }
  }
  return {
    binding: {
      ...parties,
      recordPk,
      batchId: 'b1',
      classScope: uuid(5),
      ruleVersion,
      ...lesson,
      revision: 0,
    },
    score: (id: number, base: number, value: number) =>
      send(id, base, 'score', { item: 'run_50m_s', value, unit: 's' }),
    remove: (id: number, base: number) => send(id, base, 'delete', { item: 'run_50m_s' }),
    // `undone` is the number that the earlier operation was sent under, as `reverse(11, 1, 10)`
    // undoes operation 10.
    reverse: (id: number, base: number, undone: number) =>
      send(id, base, 'reversal', { compensatesOperationId: uuid(undone) }),
  }
}

/** What was sent, as a workbench that allows everything hands it in. */
export function allowed(sent: object) {
  return { ...sent, authorizeBinding: () => true, validateReceipt: (receipt: unknown) => receipt }
}
