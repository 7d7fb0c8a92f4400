import {
  createPrivateKey,
  createPublicKey,
  generateKeyPairSync,
  type KeyObject,
  randomBytes,
  randomUUID,
  sign,
} from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { ComputerIdentity } from '../../../src/pe/m/hub/records.ts'

/** Who the computer says it is, and the means to prove it. */
export interface Signer {
  readonly identity: ComputerIdentity
  /** ECDSA P-256 over SHA-256, DER in base64url. */
  sign(message: string): string
}

/** The computer's device key and its present pairing code; both survive a restart. */
export interface Device extends Signer {
  readonly token: string
  renewToken(): void
  /** A new key under a new device number, as after a reinstallation. */
  renewKey(): void
}

interface Saved {
  deviceId: string
  privateKey: string
  token: string
}

export function openDevice(folder: string): Device {
  const file = join(folder, 'device.json')
  let saved: Saved = existsSync(file)
    ? JSON.parse(readFileSync(file, 'utf8'))
    : { ...newKey(), token: newToken() }
  let signer = signerOf(saved)

  const save = (change: Partial<Saved>) => {
    saved = { ...saved, ...change }
    signer = signerOf(saved)
    mkdirSync(folder, { recursive: true })
    writeFileSync(file, JSON.stringify(saved), { mode: 0o600 })
  }
  save({})

  return {
    get identity() {
      return signer.identity
    },
    get token() {
      return saved.token
    },
    sign: (message) => signer.sign(message),
    renewToken: () => save({ token: newToken() }),
    renewKey: () => save(newKey()),
  }
}

/** Claims to be `victim` but signs with a key of its own. */
export function impostorOf(victim: ComputerIdentity): Signer {
  const own = generateKeyPairSync('ec', { namedCurve: 'P-256' }).privateKey
  return { identity: victim, sign: (message) => signWith(own, message) }
}

function newKey(): Omit<Saved, 'token'> {
  const { privateKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' })
  return {
    deviceId: randomUUID(),
    privateKey: privateKey.export({ type: 'pkcs8', format: 'pem' }).toString(),
  }
}

function newToken(): string {
  return randomBytes(16).toString('hex')
}

function signerOf({ deviceId, privateKey }: Saved): Signer {
  const key = createPrivateKey(privateKey)
  const publicKeySpki = createPublicKey(key).export({ type: 'spki', format: 'der' }).toString('base64url')
  return {
    identity: { version: 1, algorithm: 'ECDSA-P256-SHA256-DER', deviceId, publicKeySpki },
    sign: (message) => signWith(key, message),
  }
}

function signWith(key: KeyObject, message: string): string {
  return sign('sha256', Buffer.from(message), { key, dsaEncoding: 'der' }).toString('base64url')
}
