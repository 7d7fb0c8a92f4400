/*
 * Turns bytes or text into a hex SHA-256 digest. Text is encoded as UTF-8 and passed through the
 * same byte path, so both share one choice of implementation and one error.
 */
import type { Env } from '../../../../kit/env/env.ts'
import { HubError } from '../hub-error.ts'
import type { Digests } from '../hub-services.ts'
import { toHex } from './bytes.ts'

/** The platform's SHA-256, or the same in software on pages that have none. */
export function createDigests(env: Pick<Env, 'subtle'>): Digests {
  const digests: Digests = {
    async bytes(bytes) {
      try {
        if (env.subtle) return toHex(new Uint8Array(await env.subtle.digest('SHA-256', bytes)))
        // Loaded only where `subtle` is absent; a failed import ends in the same error.
        const { sha256 } = await import('@noble/hashes/sha2.js')
        return toHex(sha256(bytes))
      } catch {
        throw new HubError('当前APP无法校验原件，请升级后重试，原件仍保留')
      }
    },
    text: (text) => digests.bytes(new TextEncoder().encode(text)),
  }
  return digests
}
