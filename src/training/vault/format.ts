import type { Env } from '../../kit/env/env.ts'
import { isMap } from '../../kit/plain-data.ts'
import type { TrainingOwner } from '../identity/people.ts'
import { type Contents, createContents, MOST_BYTES } from './contents.ts'
import { belongsTo, trainingOwnerKey } from './keys.ts'

/** One owner's records: "LYT1:", then in hex a new nonce and the map under AES-256-GCM. */
export interface Cipher {
  seal(contents: Contents): Promise<string>
  /** Null is an empty vault. */
  unseal(record: string | null): Promise<Contents>
}

export const NONCE_BYTES = 12
export const KEY_BYTES = 32

const TAG = 'LYT1:'
const LABEL = 'training-vault-v1:'
const LONGEST_RECORD = 2 * MOST_BYTES + 128
const DIGITS = new TextEncoder().encode('0123456789abcdef')
/** What each sign is worth as a digit; -1 when it is none. */
const WORTH = Int8Array.from({ length: 256 }, (_, sign) => DIGITS.indexOf(sign))
/** Newer browsers read digits themselves, and megabytes of them much sooner. */
const { fromHex } = Uint8Array as { fromHex?(text: string): Uint8Array<ArrayBuffer> }

/** Hands the key to the platform, which never gives it back, and overwrites the bytes in any case. */
export async function createCipher(
  { subtle, random: { bytes: randomBytes } }: Pick<Env, 'subtle' | 'random'>,
  owner: TrainingOwner,
  keyBytes: Uint8Array<ArrayBuffer>,
): Promise<Cipher> {
  try {
    if (!subtle || !randomBytes || keyBytes.length !== KEY_BYTES) {
      throw new Error('本机加密密钥不可用，请更新APP后重试')
    }
    const key = await subtle.importKey('raw', keyBytes, 'AES-GCM', false, ['encrypt', 'decrypt'])
    const additionalData = new TextEncoder().encode(LABEL + trainingOwnerKey(owner))
    const mode = (iv: Uint8Array<ArrayBuffer>) => ({ name: 'AES-GCM', iv, additionalData })
    return {
      async seal(contents) {
        const nonce = randomBytes(NONCE_BYTES)
        const sealed = await subtle.encrypt(mode(nonce), key, contents.encoded())
        return TAG + hexOf(nonce) + hexOf(new Uint8Array(sealed))
      },
      async unseal(record) {
        if (record === null) return createContents()
        try {
          if (!record.startsWith(TAG) || record.length > LONGEST_RECORD)
            throw new Error('No record of the vault')
          const bytes = bytesOfHex(record, TAG.length)
          const plain = await subtle.decrypt(
            mode(bytes.slice(0, NONCE_BYTES)),
            key,
            bytes.subarray(NONCE_BYTES),
          )
          const map: unknown = JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(plain))
          return createContents({ texts: textsOf(owner, map), bytes: plain.byteLength })
        } catch (cause) {
          throw new Error('本机加密记录无法读取，原资料已保留，请重试或联系恢复', { cause })
        }
      },
    }
  } finally {
    keyBytes.fill(0)
  }
}

function textsOf(owner: TrainingOwner, map: unknown): Record<string, string> {
  if (
    !isMap(map) ||
    Object.entries(map).some(([key, text]) => typeof text !== 'string' || !belongsTo(owner, key))
  ) {
    throw new Error('No map of this owner')
  }
  return map as Record<string, string>
}

/** Made for megabytes: no text is built for a single byte. */
function hexOf(bytes: Uint8Array): string {
  const signs = new Uint8Array(2 * bytes.length)
  for (let at = 0; at < bytes.length; at++) {
    const byte = bytes[at] ?? 0
    signs[2 * at] = DIGITS[byte >> 4] ?? 0
    signs[2 * at + 1] = DIGITS[byte & 15] ?? 0
  }
  return new TextDecoder().decode(signs)
}

/** Fails for anything but pairs of hexadecimal digits. Megabytes are read sooner in place than cut out. */
export function bytesOfHex(text: string, start = 0): Uint8Array<ArrayBuffer> {
  if (fromHex) return fromHex(text.slice(start))
  if ((text.length - start) % 2 !== 0) throw new Error('No hexadecimal text')
  const bytes = new Uint8Array((text.length - start) / 2)
  for (let at = 0; at < bytes.length; at++) {
    const high = WORTH[text.charCodeAt(start + 2 * at)] ?? -1
    const low = WORTH[text.charCodeAt(start + 2 * at + 1)] ?? -1
    if (high < 0 || low < 0) throw new Error('No hexadecimal text')
    bytes[at] = 16 * high + low
  }
  return bytes
}
