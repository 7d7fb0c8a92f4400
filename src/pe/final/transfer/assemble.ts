/*
 * Joins the parts of one transfer and gives back the snapshot they carry, or throws at the first
 * mismatch. Metadata and lengths are checked while the parts are read, then the digest of each
 * part and of the joined bytes, and only then is the text parsed. The parsed batch goes through
 * the same normalize as on the sending side, and the result must equal the received text.
 */
import { CHUNK_BYTES, type Digest, MAX_BYTES } from '../../../kit/bytes/digested-parts.ts'
import { fromBase64, toBase64 } from '../../../kit/bytes/encodings.ts'
import { deepFreeze, listOf } from '../../../kit/plain-data.ts'
import { BATCH_ID } from '../local-batch/batch.ts'
import { isSameOwner, isTextLike, readOwner, readRecord, type TransferOwner } from './member-rules.ts'
import type { FinalBatchPart } from './parts.ts'
import { BATCH_MEMBERS, type FinalBatchSnapshot, normalize } from './snapshot.ts'

type Head = Pick<FinalBatchPart, 'batchId' | 'revision' | 'index' | 'totalBytes' | 'partDigest'>
type Piece = Head & { bytes: Uint8Array<ArrayBuffer> }

const PART_MEMBERS = [
  'version',
  'owner',
  'batchId',
  'revision',
  'transferId',
  'partId',
  'index',
  'count',
  'totalBytes',
  'partDigest',
  'data',
]

const DIGEST = /^[0-9a-f]{64}$/
const BASE64 = /^[A-Za-z0-9+/]*={0,2}$/
/**
 * Base64 spends 4 characters on every 3 bytes, rounded up: a chunk of 10 bytes would need 4 *
 * ceil(10 / 3) = 16.
 */
const LONGEST_DATA = 4 * Math.ceil(CHUNK_BYTES / 3)

/** The snapshot in all parts of one transfer, in any order. Refuses what no phone of this owner would have made. */
export async function assembleParts(
  parts: unknown,
  expectedOwner: unknown,
  digest: Digest,
): Promise<FinalBatchSnapshot> {
  const owner = readOwner(expectedOwner)
  const pieces = readPieces(listOf(parts), owner)
  const [first] = pieces
  // readPieces has already made sure that the indexes are distinct and below the count, so a count
  // that fits the total means that no piece is missing and the buffer gets filled completely.
  if (!first || pieces.length !== Math.ceil(first.totalBytes / CHUNK_BYTES))
    throw new Error('分片缺失或总长度不符')
  const whole = new Uint8Array(first.totalBytes)
  for (const { index, bytes, partDigest } of pieces) {
    if ((await digest(bytes)) !== partDigest) throw new Error('分片内容损坏')
    whole.set(bytes, index * CHUNK_BYTES)
  }
  // Each part brings its own digest, which says nothing about the other parts; only this one ties
  // the joined bytes to the revision.
  if ((await digest(whole)) !== first.revision) throw new Error('批次内容损坏或版本不符')
  return deepFreeze(readSnapshot(parse(whole), owner, first.batchId))
}

function readPieces(parts: readonly unknown[], owner: TransferOwner): Piece[] {
  const count = parts.length
  if (count === 0 || count > MAX_BYTES / CHUNK_BYTES) throw new Error('分片数量无效')
  const pieces: Piece[] = []
  for (const part of parts) {
    const { head, data } = readPart(part, owner, count)
    // For the first part the list is still empty, so its head is compared with itself; later parts
    // are held against the first one read, whatever its index.
    const [first = head] = pieces
    if (
      head.batchId !== first.batchId ||
      head.revision !== first.revision ||
      head.totalBytes !== first.totalBytes
    ) {
      throw new Error('分片来自不同批次或版本')
    }
    if (pieces.some(({ index }) => index === head.index)) throw new Error('分片重复或冲突')
    const bytes = unbase64(data)
    // Only the last piece may be short: with 25 bytes in chunks of 10, index 2 must hold 25 - 20 =
    // 5.
    const length = head.index === count - 1 ? head.totalBytes - CHUNK_BYTES * head.index : CHUNK_BYTES
    if (bytes.length !== length) throw new Error('分片字节长度不符')
    pieces.push({ ...head, bytes })
  }
  return pieces
}

function readPart(value: unknown, owner: TransferOwner, count: number): { head: Head; data: unknown } {
  const part = readRecord(value, '分片', PART_MEMBERS)
  const { batchId, revision, index, totalBytes, partDigest, data } = part
  const fits =
    isSameOwner(readOwner(part['owner']), owner) &&
    part['version'] === 1 &&
    isTextLike(batchId, BATCH_ID) &&
    isTextLike(revision, DIGEST) &&
    isTextLike(partDigest, DIGEST) &&
    part['count'] === count &&
    isWhole(index, 0, count - 1) &&
    part['transferId'] === `${batchId}:${revision}` &&
    part['partId'] === `${revision}:${index}` &&
    isWhole(totalBytes, 1, MAX_BYTES)
  if (!fits) throw new Error('分片归属或元数据不一致')
  return { head: { batchId, revision, index, totalBytes, partDigest }, data }
}

function isWhole(value: unknown, least: number, most: number): value is number {
  return typeof value === 'number' && Number.isInteger(value) && value >= least && value <= most
}

function unbase64(data: unknown): Uint8Array<ArrayBuffer> {
  if (!isTextLike(data, BASE64) || data.length > LONGEST_DATA || data.length % 4 !== 0) {
    throw new Error('分片编码无效')
  }
  const bytes = fromBase64(data)
  // Several texts can decode to the same bytes, such as 'QR==' and 'QQ=='; encoding again accepts
  // only the regular one.
  if (toBase64(bytes) !== data) throw new Error('分片编码不规范')
  return bytes
}

function parse(bytes: Uint8Array): unknown {
  try {
    // Without `fatal` the decoder would replace malformed bytes by a substitute character instead
    // of throwing.
    return JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(bytes))
  } catch (cause) {
    throw new Error('批次文本编码无效', { cause })
  }
}

function readSnapshot(received: unknown, owner: TransferOwner, batchId: string): FinalBatchSnapshot {
  const given = readRecord(received, '快照', ['version', 'owner', 'batch'])
  const named = readOwner(given['owner'])
  const batch = readRecord(given['batch'], '批次', BATCH_MEMBERS)
  if (given['version'] !== 1 || !isSameOwner(named, owner) || batch['id'] !== batchId) {
    throw new Error('快照归属或批次编号不符')
  }
  // The status does not travel, yet normalize insists on it, so it is added here.
  const snapshot = normalize({ ...batch, computerStatus: 'local-only' }, owner)
  // Comparing texts also catches a changed member order and members that normalize had to fill in.
  if (JSON.stringify(snapshot) !== JSON.stringify(received)) throw new Error('快照字段或顺序不规范')
  return snapshot
}
