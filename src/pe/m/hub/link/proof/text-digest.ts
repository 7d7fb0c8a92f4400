import { digestBytes } from '../../../../../kit/bytes/byte-digest.ts'
import type { Env } from '../../../../../kit/env/env.ts'
import { HubError } from '../../hub-error.ts'

export interface Digests {
  /** SHA-256 as 64 lower-case hex digits. */
  bytes(bytes: Uint8Array<ArrayBuffer>): Promise<string>
  /** The same of the text's UTF-8 bytes. */
  text(text: string): Promise<string>
}

/** SHA-256 with the hub's words for a phone that cannot make it. */
export function createDigests(env: Pick<Env, 'subtle'>): Digests {
  const digests: Digests = {
    async bytes(bytes) {
      try {
        return await digestBytes(bytes, env.subtle)
      } catch {
        throw new HubError('当前APP无法校验原件，请升级后重试，原件仍保留')
      }
    },
    text: (text) => digests.bytes(new TextEncoder().encode(text)),
  }
  return digests
}
