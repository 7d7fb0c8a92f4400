import type { Env } from '../../kit/env/env.ts'
import type { TrainingOwner } from '../identity/people.ts'
import { KEY_BYTES, NONCE_BYTES } from './format.ts'
import { trainingOwnerHash } from './keys.ts'
import { type StorePlan, withStrictStore } from './strict-store.ts'

/** The vault's key, encrypted under one that the browser never hands out. */
interface KeyRecord {
  wrapping: CryptoKey
  iv: Uint8Array<ArrayBuffer>
  encrypted: ArrayBuffer
}

const KEYS: StorePlan = {
  database: 'lanyue-training-keys-v1',
  store: 'keys',
  cannotOpen: '浏览器加密存储不可用，请从APP打开',
  notDurable: '浏览器不能确认密钥保存，请更新后重试',
  notWritten: '本机加密密钥缺失或无法保存，原记录已保留',
}
const UNREADABLE = '浏览器密钥格式无法读取'

/** The key where no phone app keeps it. A lost one is never replaced: the record would be lost with it. */
export async function browserKey(
  env: Env,
  owner: TrainingOwner,
  exists: boolean,
): Promise<Uint8Array<ArrayBuffer>> {
  if (isAppWithoutBridge(env)) throw new Error('此版本APP尚不支持训练加密存储，请更新后重试')
  const { subtle } = env
  const randomBytes = env.random.bytes
  if (!subtle || !randomBytes) throw new Error(KEYS.cannotOpen)
  const name = trainingOwnerHash(owner)
  const mode = (iv: KeyRecord['iv']) => ({
    name: 'AES-GCM',
    iv,
    additionalData: new TextEncoder().encode(name),
  })

  const newRecord = async (): Promise<KeyRecord> => {
    const wrapping = await subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt'])
    const iv = randomBytes(NONCE_BYTES)
    const key = randomBytes(KEY_BYTES)
    return {
      wrapping,
      iv,
      encrypted: await subtle.encrypt(mode(iv), wrapping, key).finally(() => key.fill(0)),
    }
  }

  const { wrapping, iv, encrypted } = await withStrictStore(env.databases, KEYS, async (store) => {
    // A transaction does not outlast a wait for the cipher, so the candidate is made beforehand.
    const candidate = await newRecord()
    return store.update(name, (found) => {
      if (!found && exists) throw new Error(KEYS.notWritten)
      return (found as KeyRecord | undefined) ?? candidate
    })
  })
  try {
    if (wrapping.extractable || wrapping.algorithm.name !== 'AES-GCM') throw new Error('Not a wrapping key')
    return new Uint8Array(await subtle.decrypt(mode(iv), wrapping, encrypted))
  } catch (cause) {
    throw new Error(UNREADABLE, { cause })
  }
}

function isAppWithoutBridge(env: Env): boolean {
  const { origin, protocol } = env.page.address()
  return env.app()?.isNative() === true || origin === 'https://localhost' || !/^https?:$/.test(protocol)
}
