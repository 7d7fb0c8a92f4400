import type { AppShell, HttpCall, PushBridge } from '../src/kit/env/app-shell.ts'
import type { Env } from '../src/kit/env/env.ts'
import { createServices, type Services } from '../src/pe/m/hub/create-services.ts'
import type { ComputerIdentity, StorageWitness } from '../src/pe/m/hub/records.ts'
import type { Place } from './school-year.ts'

/** How the paired computer behaves: nobody answers, or it takes records and books none. */
export type Computer = 'out of reach' | 'slow to book'

/**
 * These two ids, as a JSON array in the order account, workspace, form the scope used in the
 * storage key, the binding and the bridge's replies.
 */
const owner = { accountId: 'a1', workspaceId: 's1' }
const origin = 'http://192.168.1.20:8765'
const token = '0123456789abcdef0123456789abcdef'
const computerIdentity: ComputerIdentity = {
  version: 1,
  algorithm: 'ECDSA-P256-SHA256-DER',
  deviceId: '00000000-0000-4000-8000-000000000000',
  publicKeySpki: 'bench',
}

/** What the records of a paired phone are filed under. */
export const pairedPlace: Required<Place> = {
  owner: JSON.stringify([owner.accountId, owner.workspaceId]),
  destination: `${origin}:1`,
  computerIdentity,
}

/** The hub of a page inside the phone app, its teacher confirmed and its computer asked once. */
export async function openPairedHub(env: Env, computer: Computer): Promise<Services> {
  // Witness id and revision are the same as in the binding that `accountBridge` hands out; change
  // them together.
  const storageBinding = { version: 1, witnessId: 'w', revision: 1 }
  const pairing = { origin, token, computerIdentity, storageBinding }
  localStorage.setItem(`pe-m-computer.v1:${pairedPlace.owner}`, JSON.stringify(pairing))
  Object.assign(globalThis, { peShell: shell(computer), peAccount: accountBridge() })
  const hub = createServices(env, () => ({ show() {} }))
  // The platform checks signatures beside the page's own work.
  hub.hello.probe = async () => computer !== 'out of reach'
  // Resolves without looking, since the public key used here is just the word `bench`.
  hub.trust.verifyPairIdentity = async () => undefined
  // The cooldown is an hour.
  hub.discovery.configure({ budgetMs: 100, cooldownMs: 3_600_000 })
  await hub.account.verifyNativeAccount()
  // With the computer out of reach this request may fail; the hub is returned all the same.
  await hub.config.getConfig().catch(() => undefined)
  return hub
}

function shell(computer: Computer): AppShell {
  return {
    isNative: () => true,
    platform: () => 'android',
    plugins: {
      PeHttp: {
        async request(call) {
          // In an async method this becomes a rejected promise, not an exception at the call.
          if (computer === 'out of reach') throw new Error('Nobody answers')
          return { status: 200, data: answer(call) }
        },
      },
    },
  }
}

/** The computer's own work is not the phone's: it answers a known question at once. */
const answered = new Map<string, object>()

function answer({ url }: HttpCall): object {
  // The key is the whole URL, so the same question about receipts gets the very same object again.
  // Other replies are built anew each time.
  const known = answered.get(url)
  if (known) return known
  const { pathname, searchParams } = new URL(url)
  if (pathname.endsWith('/receipts')) {
    // `qid=a,b` gives two receipts, and a missing parameter gives an empty list. Their state stays
    // `hub_received` however often the hub asks.
    const qids = searchParams.get('qid')?.split(',') ?? []
    const reply = { receipts: qids.map((qid) => ({ qid, type: 'classscore', state: 'hub_received' })) }
    answered.set(url, reply)
    return reply
  }
  return { ok: true, owner, ticket: '0'.repeat(64), computerIdentity, students: [] }
}

function accountBridge(): PushBridge {
  // The sign-in is valid for one day from the creation of the bridge.
  const account = { ...owner, role: 'teacher', expiresAt: Date.now() + 86_400_000 }
  const binding: StorageWitness = {
    version: 1,
    purpose: 'hub-storage-binding-v1',
    ownerScope: pairedPlace.owner,
    computerIdentity,
    witnessId: 'w',
    revision: 1,
    admittedAt: 1,
    logicalDestination: pairedPlace.destination,
    source: { kind: 'paired-live' },
  }
  const bridge: PushBridge = {
    onmessage: null,
    postMessage(text) {
      const { id, params } = JSON.parse(text) as { id: number; params?: { tokenDigest?: string } }
      // A request with params asks for the binding and gets its token digest back as sent; one
      // without gets the signed-in account.
      const reply = params
        ? {
            binding,
            ownerScope: pairedPlace.owner,
            accountRevision: 1,
            selectionRevision: 1,
            selectedTokenDigest: params.tokenDigest,
          }
        : { snapshot: { phase: 'signedIn', account } }
      // The reply comes in a later task, after `postMessage` has returned, and carries the
      // request's id so that the two can be matched. `onmessage` is read only then; if it is still
      // null, the reply is dropped.
      setTimeout(() => bridge.onmessage?.({ data: JSON.stringify({ id, ok: true, ...reply }) }))
    },
  }
  return bridge
}
