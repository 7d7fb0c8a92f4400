import { HubError } from '../hub-error.ts'
import type { HubServices } from '../hub-services.ts'
import { sameComputer } from '../link/proof/computer-identity.ts'
import type { ComputerIdentity, OwnerIds, PairOperation, StagingTarget } from '../records.ts'

type Deps = Pick<HubServices, 'epochs' | 'scope' | 'pairs' | 'connection'>

/** The computer that is paired now, held fast: whoever transfers on returns to this one or not at all. */
export function currentTarget(hub: Omit<Deps, 'epochs'>): StagingTarget {
  const computer = hub.pairs.computer()
  return {
    scope: hub.scope.required(),
    destination: hub.connection.destination(),
    computer,
    computerIdentity: identityText(computer?.computerIdentity),
  }
}

/** Run after every wait of a transfer. A glance away ends nothing; another teacher or computer does. */
export async function requireTarget(
  hub: Deps,
  operation: PairOperation,
  target: StagingTarget,
  message: string,
): Promise<void> {
  await hub.epochs.confirm(operation)
  if (!isCurrentTarget(hub, target)) throw new HubError(message)
}

export function sameOwner(one: OwnerIds | undefined, other: OwnerIds | undefined): boolean {
  if (!one || !other) return false
  return one.accountId === other.accountId && one.workspaceId === other.workspaceId
}

/** The same device, or two computers of which neither can prove one. */
export function sameIdentity(
  one: ComputerIdentity | null | undefined,
  other: ComputerIdentity | null | undefined,
): boolean {
  return one || other ? sameComputer(one, other) : true
}

function identityText(identity: ComputerIdentity | undefined): string {
  return JSON.stringify(identity ?? null)
}

function isCurrentTarget(hub: Omit<Deps, 'epochs'>, target: StagingTarget): boolean {
  const { computer } = target
  const paired = hub.pairs.computer()
  return (
    hub.scope.stored() === target.scope &&
    hub.connection.destination() === target.destination &&
    identityText(paired?.computerIdentity) === target.computerIdentity &&
    (!computer || (paired?.origin === computer.origin && paired.token === computer.token))
  )
}
