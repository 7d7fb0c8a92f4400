/*
 * Keeps, for each owner scope, one record per computer and a table from token digests to
 * computers. `read` finds a record by token or by computer and hands out the revisions; `commit`
 * must bring those back unchanged, and then replaces the record and selects it with the new token
 * in one step.
 */
import { randomUUID } from 'node:crypto'
import * as v from 'valibot'
import { openKeptMap } from '../common/kept-map.ts'
import { Refusal } from './refusal.ts'

const digest = v.pipe(v.string(), v.regex(/^[0-9a-f]{64}$/))
/**
 * 0 means that nothing has been committed yet.
 */
const revision = v.pipe(v.number(), v.safeInteger(), v.minValue(0))

const computerIdentity = v.strictObject({
  version: v.literal(1),
  algorithm: v.literal('ECDSA-P256-SHA256-DER'),
  deviceId: v.pipe(v.string(), v.regex(/^[0-9a-f-]{36}$/)),
  publicKeySpki: v.pipe(v.string(), v.regex(/^[\w-]{1,200}$/)),
})

const proposal = v.strictObject({
  version: v.literal(1),
  computerIdentity,
  logicalDestination: v.pipe(v.string(), v.regex(/^https?:\/\/[^/]+:[0-9a-f]{1,8}$/)),
  finalConfigTokenDigest: v.optional(digest),
  source: v.strictObject({
    kind: v.picklist(['paired-live', 'legacy-queue', 'legacy-points']),
    reference: v.optional(v.string()),
    sourceDigest: v.optional(digest),
  }),
})

export const witnessRead = v.union([
  v.strictObject({ tokenDigest: digest }),
  v.strictObject({ computerIdentity }),
])

/**
 * The outer `expectedRevision` belongs to the record of this one computer, the one in `selector`
 * to the whole shelf of the owner scope.
 */
export const witnessCommit = v.strictObject({
  expectedRevision: revision,
  proposal,
  selector: v.strictObject({
    expectedRevision: revision,
    tokenDigest: digest,
    previousTokenDigest: v.nullable(digest),
  }),
})

type Proposal = v.InferOutput<typeof proposal>
type StorageWitness = Proposal & {
  purpose: 'hub-storage-binding-v1'
  ownerScope: string
  witnessId: string
  revision: number
  admittedAt: number
}

interface Answer {
  binding: StorageWitness | null
  ownerScope: string
  selectionRevision: number
  selectedTokenDigest: string | null
}

/**
 * The records that tie the phone's stored work to a computer, out of the pages' reach. Each teacher and
 * school has its own; a pairing token selects one of them.
 */
export interface StorageWitnesses {
  read(ownerScope: string, by: v.InferOutput<typeof witnessRead>): Answer
  /** Refuses when the record or the selection changed after the page has read them. */
  commit(ownerScope: string, change: v.InferOutput<typeof witnessCommit>): Answer
}

/** They last as long as the app, or as `file`. */
export function createStorageWitnesses(file?: string): StorageWitnesses {
  const shelves = openKeptMap<Shelf>(file)
  // A scope that was never written reads as an empty shelf at revision 0, and reading stores
  // nothing.
  const shelfOf = (ownerScope: string): Shelf =>
    shelves.get(ownerScope) ?? { byDevice: {}, selected: {}, revision: 0 }

  return {
    read(ownerScope, by) {
      const { byDevice, selected, revision: selectionRevision } = shelfOf(ownerScope)
      if ('computerIdentity' in by) {
        const binding = byDevice[keyOf(by.computerIdentity)] ?? null
        // Asked by computer, the answer does not tell whether a token selects the record.
        return { binding, ownerScope, selectionRevision, selectedTokenDigest: null }
      }
      const binding = byDevice[selected[by.tokenDigest] ?? ''] ?? null
      // The digest is echoed only if it leads to a record; an unknown token gives null for both.
      return { binding, ownerScope, selectionRevision, selectedTokenDigest: binding && by.tokenDigest }
    },

    commit(ownerScope, { expectedRevision, proposal, selector }) {
      const shelf = shelfOf(ownerScope)
      const device = keyOf(proposal.computerIdentity)
      const before = shelf.byDevice[device]
      // Both counters are checked before anything is written. They drift apart: after one commit
      // for a first computer, a second computer in the same scope needs 0 for its record but 1 for
      // the selection.
      if ((before?.revision ?? 0) !== expectedRevision || shelf.revision !== selector.expectedRevision) {
        throw new Refusal('HUB_STORAGE_CHANGED')
      }
      // The proposal replaces the former record entirely, so an optional field left out now is
      // gone. Only `witnessId` carries over, which keeps the record's identity through all
      // revisions.
      const binding: StorageWitness = {
        ...proposal,
        purpose: 'hub-storage-binding-v1',
        ownerScope,
        witnessId: before?.witnessId ?? randomUUID(),
        revision: expectedRevision + 1,
        admittedAt: Date.now(),
      }
      const revision = shelf.revision + 1
      // Record, selection and counter are set as one new shelf, so no reader finds one without the
      // others.
      shelves.set(ownerScope, {
        byDevice: { ...shelf.byDevice, [device]: binding },
        // The previous token stays selectable: the page may still fail to save the new pairing.
        selected: { ...shelf.selected, [selector.tokenDigest]: device },
        revision,
      })
      return {
        binding,
        ownerScope,
        selectionRevision: revision,
        selectedTokenDigest: selector.tokenDigest,
      }
    },
  }
}

/**
 * `revision` counts the commits for all computers in the scope together.
 */
interface Shelf {
  byDevice: Record<string, StorageWitness>
  /** Token digest to device. */
  selected: Record<string, string>
  revision: number
}

/**
 * A known device with a new public key counts as another computer. Neither part can contain a
 * space under the patterns above, so two identities cannot run together into one key.
 */
function keyOf(identity: Proposal['computerIdentity']): string {
  return `${identity.deviceId} ${identity.publicKeySpki}`
}
