import { toBase64 } from './encodings.ts'

/** So many bytes travel in one request. */
export const CHUNK_BYTES = 256 * 1024

/** The computer takes no larger transfer. */
export const MAX_BYTES = 16 * 1024 * 1024

export type Digest = (bytes: Uint8Array<ArrayBuffer>) => Promise<string>

/** What the parts of every transfer format end with, in this order. */
export interface DigestedPart {
  partId: string
  index: number
  count: number
  totalBytes: number
  partDigest: string
  /** The part's bytes in base64. */
  data: string
}

/** Bytes in parts that the receiver can check one by one, and the digest of the whole. */
export async function cutIntoParts(
  bytes: Uint8Array<ArrayBuffer>,
  digest: Digest,
): Promise<{ revision: string; parts: DigestedPart[] }> {
  const revision = await digest(bytes)
  const count = Math.ceil(bytes.length / CHUNK_BYTES)
  const parts: DigestedPart[] = []
  for (let index = 0; index < count; index++) {
    const piece = bytes.subarray(index * CHUNK_BYTES, (index + 1) * CHUNK_BYTES)
    parts.push({
      partId: `${revision}:${index}`,
      index,
      count,
      totalBytes: bytes.length,
      partDigest: await digest(piece),
      data: toBase64(piece),
    })
  }
  return { revision, parts }
}
