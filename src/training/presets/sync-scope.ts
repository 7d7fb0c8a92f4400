import { type PresetStatus, type PresetSyncState, readSyncState, type Whitelist } from './sync-state.ts'

export interface StorageSettings<Preset> {
  whitelistPreset: Whitelist<Preset>
  readStorage(key: string): unknown
  /** Throws when the storage refuses. */
  writeStorage(key: string, value: unknown): void
}

/** One teacher at one school, for the life of the application. */
export interface SyncScope<Preset> {
  /** Another object after every commit. */
  readonly state: PresetSyncState<Preset>
  /** What is stored could not be read, so nothing may be written over it. */
  readonly storageFailed: boolean
  status: PresetStatus
  flushing: { token: string; ended: Promise<PresetStatus> } | undefined
  /** False when nothing was stored: the state is as before, and the status says so. */
  commit(changes: Partial<PresetSyncState<Preset>>): boolean
}

export function openScope<Preset>(key: string, settings: StorageSettings<Preset>): SyncScope<Preset> {
  let stored: unknown
  let storageFailed = false
  try {
    stored = settings.readStorage(key)
  } catch {
    storageFailed = true
  }
  let state = readSyncState(stored, key, settings.whitelistPreset)

  function write(next: PresetSyncState<Preset>): boolean {
    try {
      settings.writeStorage(key, next)
      state = next
      return true
    } catch {
      return false
    }
  }

  const scope: SyncScope<Preset> = {
    get state() {
      return state
    },
    storageFailed,
    status: null,
    flushing: undefined,
    commit(changes) {
      const written = !storageFailed && write({ ...state, ...changes })
      if (!written) scope.status = 'storage-failed'
      return written
    },
  }
  return scope
}
