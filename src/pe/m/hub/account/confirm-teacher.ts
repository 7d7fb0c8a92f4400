import type { HubServices } from '../hub-services.ts'
import type { PairOperation } from '../records.ts'

type Deps = Pick<HubServices, 'epochs' | 'account' | 'scope'>

/**
 * Asks the app who the teacher is, where the page does not know it or `anew` is given. Fails when account or
 * computer changed meanwhile. Gives the snapshot that it was held against, if there was a teacher before.
 */
export async function verifyTeacher(hub: Deps, anew = false): Promise<PairOperation | undefined> {
  const before = hub.epochs.verified && hub.scope.stored() ? hub.epochs.snapshot() : undefined
  await hub.account.verifyNativeAccount(anew)
  if (before) await hub.epochs.confirm(before)
  return before
}

/** The same, giving the snapshot that the rest of the work is held against. */
export async function confirmTeacher(hub: Deps, anew = false): Promise<PairOperation> {
  return (await verifyTeacher(hub, anew)) ?? hub.epochs.snapshot()
}

/** For work with records, which may begin at once where the teacher is known and the pairing is at hand. */
export async function admitTeacher(
  hub: Deps & Pick<HubServices, 'surroundings' | 'witnesses'>,
): Promise<void> {
  if (!hub.surroundings.insideApp() || (hub.epochs.verified && hub.witnesses.ready())) return
  // Records of a teacher whose account has lapsed are not handed to whoever comes next.
  if (hub.epochs.verified) hub.scope.required()
  await verifyTeacher(hub)
}
