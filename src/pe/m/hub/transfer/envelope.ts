import {
  CHUNK_BYTES,
  cutIntoParts,
  type DigestedPart,
  MAX_BYTES,
} from '../../../../kit/bytes/digested-parts.ts'
import { HubError } from '../hub-error.ts'
import type { Digests } from '../link/proof/text-digest.ts'
import type { TransferPart, TransferSource } from '../mhub-api.ts'
import type { LocalRosterEntry, OwnerIds } from '../records.ts'
import { MOST_ENTRIES, readContent, readOwner, type TransferContent, TYPES } from './content.ts'

/** Groups of records stay a little below the largest envelope. */
const GROUP_BYTES = MAX_BYTES - 1024

/** Everything that one transfer brings. Equal content always has the same number. */
export interface LocalTransferEnvelope {
  version: 1
  protocol: 'pe-local-transfer'
  owner: OwnerIds
  transferId: string
  payload: TransferContent
}

/** One piece of an envelope's bytes. */
export interface LocalTransferPart extends TransferPart, DigestedPart {
  version: 1
}

export interface LocalTransferBatch {
  envelope: LocalTransferEnvelope
  parts: LocalTransferPart[]
}

type Pack<Result> = (
  roster: readonly LocalRosterEntry[],
  entries: readonly TransferSource[],
  owner: OwnerIds,
) => Promise<Result>

export interface LocalTransfer {
  CHUNK_BYTES: number
  MAX_BYTES: number
  TYPES: typeof TYPES
  create: Pack<LocalTransferBatch>
  /** Any number of records in as many envelopes as they need, each with the whole roster. */
  createBatches: Pack<LocalTransferBatch[]>
}

/** Packs a phone's roster and records into self-contained envelopes, cut into parts that a computer can check. */
export function createLocalTransfer(digests: Digests): LocalTransfer {
  const pack = async (owner: OwnerIds, payload: TransferContent): Promise<LocalTransferBatch> => {
    const seed = await digests.text(JSON.stringify([owner, payload]))
    const envelope = envelopeOf(owner, seed, payload)
    const bytes = bytesOf(envelope)
    if (bytes.length > MAX_BYTES) throw new HubError('本机资料超过 16 MiB，请减少记录后分批传输')
    const { revision, parts } = await cutIntoParts(bytes, digests.bytes)
    const head = { version: 1, owner, transferId: envelope.transferId, revision } as const
    return { envelope, parts: parts.map((part) => ({ ...head, ...part })) }
  }

  return {
    CHUNK_BYTES,
    MAX_BYTES,
    TYPES,
    create: async (roster, entries, owner) => pack(readOwner(owner), readContent(roster, entries)),

    async createBatches(roster, entries, owner) {
      const ids = readOwner(owner)
      const content = readContent(roster, entries, Number.POSITIVE_INFINITY)
      if (content.entries.length === 0) return [await pack(ids, content)]
      const batches: LocalTransferBatch[] = []
      const empty = bytesOf(envelopeOf(ids, '0'.repeat(32), { roster: content.roster, entries: [] }))
      for (const group of groupBySize(content.entries, empty.length)) {
        batches.push(await pack(ids, { roster: content.roster, entries: group }))
      }
      return batches
    },
  }
}

/** Records in their order, in groups that fit beside what every envelope holds anyway. */
export function groupBySize(entries: readonly TransferSource[], emptyBytes: number): TransferSource[][] {
  if (emptyBytes >= GROUP_BYTES) throw new HubError('本机名单超过单批容量，请先在本机核对；原件保留')
  const groups: TransferSource[][] = []
  let used = 0
  for (const entry of entries) {
    const size = bytesOf(entry).length
    if (emptyBytes + size > GROUP_BYTES) {
      throw new HubError('单条本机登记超过单批容量，请先在本机核对；原件保留')
    }
    const open = groups.at(-1)
    const withComma = size + 1
    if (open && open.length < MOST_ENTRIES && used + withComma <= GROUP_BYTES) {
      open.push(entry)
      used += withComma
    } else {
      groups.push([entry])
      used = emptyBytes + size
    }
  }
  return groups
}

function envelopeOf(owner: OwnerIds, seed: string, payload: TransferContent): LocalTransferEnvelope {
  const transferId = `local-transfer-${seed.slice(0, 32)}`
  return { version: 1, protocol: 'pe-local-transfer', owner, transferId, payload }
}

function bytesOf(value: object): Uint8Array<ArrayBuffer> {
  return new TextEncoder().encode(JSON.stringify(value))
}
