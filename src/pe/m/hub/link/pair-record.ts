/*
 * Reads the stored pairing of the current owner, checks it again by the rules for a pasted
 * address, and adds what a loaded witness knows of the computer. The token comes from that pairing
 * or, outside the app, from the page address and the tab's session. The other functions compare
 * owners and bindings for callers. The pairing itself is not written here; the session token is.
 */
import type { Env } from '../../../../kit/env/env.ts'
import { rememberLast } from '../../../../kit/remember-last.ts'
import { ownerIds } from '../account/owner-scope.ts'
import { HubError } from '../hub-error.ts'
import type { HubServices } from '../hub-services.ts'
import type { OwnerIds, PairBinding, PairCandidate, PairedComputer } from '../records.ts'
import { pairingAddress, parseComputerAddress } from './pair-address.ts'
import { validIdentity } from './proof/computer-identity.ts'
import type { PairRecord } from './services.ts'

export const PAIR_KEY = 'pe-m-computer.v1'
const BROWSER_TOKEN_KEY = 'pe-m-token'

type Deps = Pick<HubServices, 'surroundings' | 'scope' | 'witnesses'>

/** The saved pairing of the current teacher, read afresh on every call. */
export function createPairRecord(
  env: Pick<Env, 'local' | 'session' | 'page' | 'app'>,
  hub: Deps,
): PairRecord {
  // Both are needed: without the plugin, computer() gives null even when a pairing is stored.
  const canAskComputers = () => hub.surroundings.isNative() && env.app()?.plugins.PeHttp !== undefined
  const rawText = () => env.local.get(hub.scope.ownedKey(PAIR_KEY))
  const readSaved = rememberLast(readPairing)

  const computer = (): PairedComputer | null => {
    if (!canAskComputers()) return null
    try {
      const saved = readSaved(rawText() ?? '')
      if (!saved) return null
      const witness = hub.witnesses.loaded(saved)
      // A proof may note its outcome on what it is given: nobody gets the remembered object itself.
      if (!witness) return { ...saved }
      // The witness comes after the saved members, so its identity replaces the saved one.
      return {
        ...saved,
        computerIdentity: witness.computerIdentity,
        storageBinding: {
          version: 1,
          ownerScope: witness.ownerScope,
          computerIdentity: witness.computerIdentity,
          destination: witness.logicalDestination,
          witnessId: witness.witnessId,
          revision: witness.revision,
          ...(witness.finalConfigTokenDigest && { finalConfigTokenDigest: witness.finalConfigTokenDigest }),
        },
      }
    } catch {
      return null
    }
  }

  /** The address brings the code, and the tab remembers it for the pages that are opened without. */
  let given: string | undefined
  // Undefined means the address has not been looked at yet, an empty string that it brought no
  // code. The address is read once; the session is asked again on each call without a code.
  const browserToken = () => {
    if (given === undefined) {
      given = env.page.address().searchParams.get('t') ?? ''
      if (given) env.session.set(BROWSER_TOKEN_KEY, given)
    }
    return given || (env.session.get(BROWSER_TOKEN_KEY) ?? '')
  }

  const token = () => {
    try {
      const paired = computer()
      if (paired) return paired.token
      if (hub.surroundings.insideApp()) return ''
      return browserToken()
    } catch {
      return ''
    }
  }

  return {
    computer,
    rawText,
    token,
    // Inside the app even a token handed in is dropped. Outside, an empty string handed in is
    // kept, since ?? replaces only null and undefined.
    navigationToken: (given) => (hub.surroundings.insideApp() ? '' : (given ?? token())),
    bindingOf: (candidate, scope) => candidate && bindingOf(candidate, scope),
    verifyOwner(reply, scope) {
      if (!hub.surroundings.insideApp()) return
      const owner = readOwner(reply)
      if (!owner) {
        throw new HubError('电脑端缺少账号归属校验，请使用新版电脑客户端配对', { ownerMismatch: true })
      }
      // If the scope yields no ids, expected?.accountId is undefined and cannot equal the string
      // from readOwner. The check then refuses, and expected.workspaceId is not reached.
      const expected = ownerIds(scope)
      if (owner.accountId !== expected?.accountId || owner.workspaceId !== expected.workspaceId) {
        throw new HubError('电脑与手机登录的教师账号或学校不同，已拒绝连接', { ownerMismatch: true })
      }
    },
  }
}

/** Reads a stored pairing through the rules for a fresh address; nothing when it no longer passes them. */
export function readPairing(text: string | null): PairCandidate | null {
  if (!text) return null
  try {
    const saved = JSON.parse(text) as Record<string, unknown>
    const { origin, token, computerIdentity } = saved
    // A missing origin turns into "undefined/m/index.html?t=…", which is no URL, so the parser
    // throws and the result is null.
    const pairing = parseComputerAddress(pairingAddress({ origin: String(origin), token: String(token) }))
    return computerIdentity
      ? { ...pairing, computerIdentity: computerIdentity as NonNullable<PairCandidate['computerIdentity']> }
      : pairing
  } catch {
    return null
  }
}

function bindingOf({ origin, token, computerIdentity }: PairCandidate, owner: string): PairBinding {
  return {
    owner,
    token,
    computerIdentity: computerIdentity ?? null,
    origin: validIdentity(computerIdentity) ? '' : origin,
  }
}

/** Compared as text: the order of members is part of what is stored. */
export function sameBinding(one: unknown, other: unknown): boolean {
  return JSON.stringify(one) === JSON.stringify(other)
}

function readOwner(reply: unknown): OwnerIds | undefined {
  const owner = (reply as { owner?: Partial<OwnerIds> } | null | undefined)?.owner
  if (typeof owner?.accountId !== 'string' || typeof owner.workspaceId !== 'string') return undefined
  return { accountId: owner.accountId, workspaceId: owner.workspaceId }
}
