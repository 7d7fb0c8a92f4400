import { hmac } from '@noble/hashes/hmac.js'
import { sha256 } from '@noble/hashes/sha2.js'
import { fromUrl64, toHex, toUrl64 } from '../../../../../kit/bytes/encodings.ts'
import type { Env } from '../../../../../kit/env/env.ts'
import { onDemand } from '../../../../../kit/on-demand.ts'
import { errorText } from '../../../../../kit/text/error-text.ts'
import { HubError } from '../../hub-error.ts'
import type { ComputerIdentity } from '../../records.ts'

export interface DeviceProofs {
  /** 32 fresh random bytes as text. */
  nonce(): string
  canVerify(): boolean
  /** Throws unless the signature is the identity's own over this message. */
  verifySignature(identity: ComputerIdentity, signature: unknown, message: string): Promise<void>
  /** HMAC-SHA256 of the message as hex, keyed with the text's own characters. */
  hmac(key: string, message: string): Promise<string>
}

const INVALID = '电脑设备证明无效，请回原电脑核对；原件仍保留'

/** What an uncompressed P-256 key starts with in its DER form. */
const SPKI_HEAD = '3059301306072a8648ce3d020106082a8648ce3d030107034200'

/** Needed only while the computer answers, and then it can be fetched. */
const curves = onDemand('电脑身份核验组件', () => import('@noble/curves/nist.js'))

/** Checks a computer's signatures, by the platform or, on pages that have no such thing, in software. */
export function createDeviceProofs(env: Pick<Env, 'subtle' | 'random'>): DeviceProofs {
  return {
    nonce() {
      const bytes = env.random.bytes?.(32)
      if (!bytes) throw new HubError('当前APP无法核验原电脑身份，请升级后配对；原件仍保留')
      return toUrl64(bytes)
    },
    canVerify: () => env.random.bytes !== undefined,

    async verifySignature(identity, signatureText, message) {
      const der = fromUrl64(signatureText)
      if (!der) throw new HubError('电脑设备证明格式无法核验')
      const signature = readDerSignature(der)
      if (!signature) throw new HubError('电脑设备证明无法核验')
      const key = fromUrl64(identity.publicKeySpki)
      const bytes = new TextEncoder().encode(message)
      const valid = await (env.subtle
        ? byPlatform(env.subtle, key, signature, bytes)
        : inSoftware(key, signature, bytes))
      if (!valid) throw new HubError(INVALID)
    },

    async hmac(keyText, message) {
      const [key, bytes] = [keyText, message].map((text) => new TextEncoder().encode(text)) as [
        Uint8Array<ArrayBuffer>,
        Uint8Array<ArrayBuffer>,
      ]
      if (env.subtle) {
        const secret = await env.subtle.importKey('raw', key, { name: 'HMAC', hash: 'SHA-256' }, false, [
          'sign',
        ])
        return toHex(new Uint8Array(await env.subtle.sign('HMAC', secret, bytes)))
      }
      return toHex(hmac(sha256, key, bytes))
    },
  }
}

/** A text that starts with its own label, so that no proof can stand in for another. */
export function proofMessage(label: string, ...parts: string[]): string {
  return [label, ...parts].join('\n')
}

/** r and s, 32 bytes each, of a strictly encoded DER signature; nothing for any other bytes. */
export function readDerSignature(der: Uint8Array): Uint8Array<ArrayBuffer> | undefined {
  if (der[0] !== 0x30 || der[1] !== der.length - 2) return undefined
  const raw = new Uint8Array(64)
  let at = 2
  for (const end of [32, 64]) {
    const length = der[at + 1] ?? 0
    const content = der.subarray(at + 2, at + 2 + length)
    const [first = 0, second = 0] = content
    const negative = first >= 0x80
    const padded = length > 1 && first === 0 && second < 0x80
    if (der[at] !== 0x02 || length < 1 || length > 33 || content.length !== length) return undefined
    if (negative || padded || (length === 33 && first !== 0)) return undefined
    const number = length === 33 ? content.subarray(1) : content
    raw.set(number, end - number.length)
    at += 2 + length
  }
  return at === der.length ? raw : undefined
}

async function byPlatform(
  subtle: SubtleCrypto,
  spki: Uint8Array<ArrayBuffer> | undefined,
  signature: Uint8Array<ArrayBuffer>,
  message: Uint8Array<ArrayBuffer>,
): Promise<boolean> {
  if (!spki) return false
  try {
    const curve = { name: 'ECDSA', namedCurve: 'P-256' }
    const key = await subtle.importKey('spki', spki, curve, false, ['verify'])
    return await subtle.verify({ name: 'ECDSA', hash: 'SHA-256' }, key, signature, message)
  } catch {
    return false
  }
}

async function inSoftware(
  spki: Uint8Array | undefined,
  signature: Uint8Array,
  message: Uint8Array,
): Promise<boolean> {
  const head = SPKI_HEAD.length / 2
  if (!spki || toHex(spki.subarray(0, head)) !== SPKI_HEAD) return false
  const { p256 } = await curves.get().catch((error: unknown) => {
    throw new HubError(errorText(error), { unreachable: true })
  })
  try {
    return p256.verify(signature, message, spki.subarray(head), { lowS: false })
  } catch {
    return false
  }
}
