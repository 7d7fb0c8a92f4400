import type { HubServices } from '../hub-services.ts'
import { sameComputer } from '../link/proof/computer-identity.ts'
import type { TransferSource } from '../mhub-api.ts'
import { PHONE_ONLY_TYPES } from '../outbox/submission.ts'
import type { QueueItem } from '../records.ts'

/** Has the teacher confirm by hand that the computer is the one that the records were first meant for. */
export const MANUAL_RECOVERY = 'manual-original-computer'

/** What another computer than the first may take over. Term-end results are taken by their first one alone. */
export const CROSS_COMPUTER_TYPES: readonly string[] = ['rollcall', 'classscore', 'fitness', 'entrance']

/** The records that may go back to their first computer, and what it must say that it can do. */
export const RECOVERABLE: ReadonlyMap<string, { label: string; capability: string }> = new Map([
  ['points', { label: '积分', capability: 'pointsRecovery' }],
  ['rollcall', { label: '点名', capability: 'rollcallRecovery' }],
  ['fitness', { label: '体测', capability: 'fitnessRecovery' }],
  ['entrance', { label: '中考', capability: 'entranceRecovery' }],
  ['final', { label: '期末成绩', capability: 'finalRecovery' }],
])

/** Whether the teacher can hand this computer what was made without one, or for another. Only the app can. */
export function isTransferable(
  hub: Pick<HubServices, 'surroundings' | 'pairs'>,
  { type, destination, computerIdentity }: QueueItem,
): boolean {
  if (!hub.surroundings.insideApp()) return false
  if (destination === 'local') return PHONE_ONLY_TYPES.includes(type)
  if (CROSS_COMPUTER_TYPES.includes(type)) return true
  const isOriginal = () => sameComputer(computerIdentity, hub.pairs.computer()?.computerIdentity)
  return RECOVERABLE.has(type) && (!computerIdentity || isOriginal())
}

/** A queued record in the form in which it goes back to its first computer. */
export function recoverySource({
  qid,
  type,
  data,
  at,
  destination,
  computerIdentity,
}: QueueItem): TransferSource {
  return {
    qid,
    type,
    data,
    at,
    originalDestination: destination,
    recoveryMode: MANUAL_RECOVERY,
    ...(computerIdentity && { originalComputerIdentity: computerIdentity }),
  }
}
