/*
 * Binds one digest function to both the splitting and the reassembly of a batch, so the two
 * directions hash alike and callers pass no digest themselves.
 */
import { digestBytes } from '../../../kit/bytes/byte-digest.ts'
import { CHUNK_BYTES, type Digest, MAX_BYTES } from '../../../kit/bytes/digested-parts.ts'
import { publish } from '../../../kit/publish.ts'
import { assembleParts } from '../transfer/assemble.ts'
import { createTransfer } from '../transfer/parts.ts'

const digest: Digest = (bytes) =>
  digestBytes(bytes, globalThis.crypto?.subtle).catch((cause: unknown) => {
    // The first failure stays attached as the cause, behind a message that can be shown.
    throw new Error('当前环境无法计算传输摘要', { cause })
  })

/** Both ends of a phone-only batch's way to the computer. Needs no page around it. */
export const PE_M_FINAL_BATCH_TRANSFER = publish('PE_M_FINAL_BATCH_TRANSFER', {
  CHUNK_BYTES,
  MAX_BYTES,
  create: (batch: unknown, owner: unknown) => createTransfer(batch, owner, digest),
  assemble: (parts: unknown, expectedOwner: unknown) => assembleParts(parts, expectedOwner, digest),
})
