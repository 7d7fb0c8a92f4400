import { cutIntoParts, type Digest, type DigestedPart, MAX_BYTES } from '../../../kit/bytes/digested-parts.ts'
import { deepFreeze } from '../../../kit/plain-data.ts'
import type { TransferOwner } from './member-rules.ts'
import { type FinalBatchSnapshot, normalize } from './snapshot.ts'

/** One piece of a snapshot's text. Its digests show damage; who may send is the hub's affair. */
export interface FinalBatchPart extends DigestedPart {
  version: 1
  owner: TransferOwner
  batchId: string
  revision: string
  transferId: string
}

export interface FinalBatchTransfer {
  snapshot: FinalBatchSnapshot
  revision: string
  parts: FinalBatchPart[]
}

/** A batch as it goes to the computer. The same batch and owner always give the same revision and parts. */
export async function createTransfer(
  batch: unknown,
  owner: unknown,
  digest: Digest,
): Promise<FinalBatchTransfer> {
  const snapshot = deepFreeze(normalize(batch, owner))
  const bytes = new TextEncoder().encode(JSON.stringify(snapshot))
  if (bytes.length > MAX_BYTES) throw new Error('批次超过 16 MiB，请拆分后传输')
  const { revision, parts } = await cutIntoParts(bytes, digest)
  const batchId = snapshot.batch.id
  const head = {
    version: 1,
    owner: snapshot.owner,
    batchId,
    revision,
    transferId: `${batchId}:${revision}`,
  } as const
  return { snapshot, revision, parts: parts.map((part) => ({ ...head, ...part })) }
}
