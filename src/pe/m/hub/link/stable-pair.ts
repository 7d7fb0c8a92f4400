import type { HubServices } from '../hub-services.ts'
import type { StablePair } from '../mhub-api.ts'
import { validIdentity } from './proof/computer-identity.ts'

type Deps = Pick<HubServices, 'scope' | 'epochs' | 'witnesses' | 'pairs' | 'digests'>

/** Names the pairing without its address: it stays the same when the computer moves. */
export async function stablePair(hub: Deps): Promise<StablePair | null> {
  hub.scope.required()
  hub.witnesses.requireReady()
  const operation = hub.epochs.snapshot()
  const computer = hub.pairs.computer()
  if (!computer?.token || !validIdentity(computer.computerIdentity)) return null
  const tokenDigest = await hub.digests.text(computer.token)
  await hub.epochs.confirm(operation)
  return { computerIdentity: computer.computerIdentity, tokenDigest }
}

/** The pairing under whose code earlier term-end drafts were made; null where none are inherited. */
export function storagePair(hub: Deps): StablePair | null {
  hub.scope.required()
  hub.witnesses.requireReady()
  const binding = hub.pairs.computer()?.storageBinding
  if (!binding?.finalConfigTokenDigest) return null
  return { computerIdentity: binding.computerIdentity, tokenDigest: binding.finalConfigTokenDigest }
}
