import { computed, type ReadonlySignal, signal } from '@preact/signals'
import type { Env, Stop } from '../../kit/env/env.ts'
import { type Identity, NO_OWNER } from '../identity/identity.ts'
import { isSameOwner } from '../identity/people.ts'
import type { Changes } from './contents.ts'
import { type CloseOptions, createCustody } from './custody.ts'
import { belongsTo } from './keys.ts'
import type { OpenVault } from './open-vault.ts'
import type { KeySource } from './opening.ts'

/** Texts under the owner's keys (`vaultKey`). All of it fails while the vault is not ready. */
export interface TrainingStorage {
  readonly length: number
  key(index: number): string | null
  /** In the order in which they were first written. */
  keys(): readonly string[]
  getItem(key: string): string | null
  setItem(key: string, text: string): void
  /** All or nothing. */
  setItems(changes: Changes): void
  removeItem(key: string): void
}

export type VaultStatus = 'saving' | 'error' | 'saved' | 'locked'

export interface VaultState {
  ready: boolean
  status: VaultStatus
  error: string
  closing: boolean
  recoveryPending: boolean
}

/** The encrypted store of one teacher at one school. A write is kept once `flushTrainingStorage` has ended. */
export interface TrainingVault {
  readonly trainingStorage: TrainingStorage
  /** For views: another object after each change. */
  readonly state: ReadonlySignal<VaultState>
  flushTrainingStorage(): Promise<void>
  trainingStorageReady(): boolean
  trainingStorageStatus(): VaultStatus
  trainingStorageError(): string
  subscribeTrainingStorage(listener: () => void): Stop
  unlockTrainingStorage(keyOf: KeySource): Promise<void>
  /** Ends with the opening that is under way, whatever comes of it. */
  settled(): Promise<void>
  /** Saves and locks; when it fails, the vault is as it was. */
  closeTrainingStorage(options?: CloseOptions): Promise<void>
  /** Fails while records are unsaved, and leaves the vault frozen. */
  lockTrainingStorage(): void
  /** The offline grant has ended and its vault is still open: it can only be saved, closed or copied. */
  trainingRecoveryPending(): boolean
  exportTrainingRecovery(): string
}

export function createVault(env: Env, identity: Identity): TrainingVault {
  const changes = signal(0)
  const listeners = new Set<() => void>()
  const custody = createCustody(env, identity, () => {
    changes.value = changes.peek() + 1
    for (const listener of [...listeners]) listener()
  })

  function readyVault(): OpenVault | undefined {
    const vault = custody.held()
    return vault && !vault.frozen() && isSameOwner(vault.owner, identity.owner()) ? vault : undefined
  }

  function vaultToRescue(): OpenVault | undefined {
    const vault = custody.held()
    if (!vault || isSameOwner(vault.owner, identity.owner())) return undefined
    return isSameOwner(vault.owner, identity.offline.getTrainingRecoveryIdentity()) ? vault : undefined
  }

  function vaultFor(...keys: string[]): OpenVault {
    const vault = readyVault()
    if (!vault) throw new Error(whyNotReady())
    if (!keys.every((key) => belongsTo(vault.owner, key))) throw new Error('账号或学校不匹配')
    return vault
  }

  function whyNotReady(): string {
    if (identity.owner()) return '本机加密存储尚未就绪，或账号学校已改变，请重试'
    return vaultToRescue() ? '授权已失效，已停止新增记录；原记录待保存，请先重试保存' : NO_OWNER
  }

  function status(): VaultStatus {
    const vault = custody.held()
    if (vault?.saving()) return 'saving'
    if (vault?.error()) return 'error'
    return vault && !vault.frozen() ? 'saved' : 'locked'
  }

  const error = () => custody.held()?.error() ?? ''
  const setItems = (texts: Changes) => vaultFor(...Object.keys(texts)).write(texts)

  return {
    trainingStorage: {
      get length() {
        return vaultFor().contents.keys().length
      },
      key: (index) => vaultFor().contents.keys()[index] ?? null,
      keys: () => vaultFor().contents.keys(),
      getItem: (key) => vaultFor(key).contents.get(key),
      setItem: (key, text) => setItems({ [key]: text }),
      setItems,
      removeItem: (key) => setItems({ [key]: null }),
    },
    state: computed(() => {
      // Neither the vault nor the stored owner is a signal: these change whenever one of them has.
      for (const sign of [changes, identity.signedIn.token, identity.links, identity.offline.session])
        sign.value
      return {
        ready: readyVault() !== undefined,
        status: status(),
        error: error(),
        closing: custody.closing(),
        recoveryPending: vaultToRescue() !== undefined,
      }
    }),
    async flushTrainingStorage() {
      const vault = custody.held()
      if (!vault) return
      const owner = identity.owner() ?? identity.offline.getTrainingRecoveryIdentity()
      if (!isSameOwner(vault.owner, owner)) throw new Error('账号或学校已改变')
      await vault.save()
    },
    trainingStorageReady: () => readyVault() !== undefined,
    trainingStorageStatus: status,
    trainingStorageError: error,
    subscribeTrainingStorage(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    unlockTrainingStorage: custody.unlock,
    settled: custody.settled,
    closeTrainingStorage: custody.close,
    lockTrainingStorage: custody.lock,
    trainingRecoveryPending: () => vaultToRescue() !== undefined,
    exportTrainingRecovery() {
      const vault = vaultToRescue()
      if (!vault) throw new Error('当前没有等待救援的本机记录')
      return vault.contents.json()
    },
  }
}
