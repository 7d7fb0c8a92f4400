import { sha256 } from '@noble/hashes/sha2.js'
import type { Env } from '../env/env.ts'
import { toHex } from './encodings.ts'

/** SHA-256 in lower-case hex: the platform's, or the same in software on pages that have none. */
export async function digestBytes(bytes: Uint8Array<ArrayBuffer>, subtle: Env['subtle']): Promise<string> {
  return toHex(subtle ? new Uint8Array(await subtle.digest('SHA-256', bytes)) : sha256(bytes))
}
