/*
 * Keeps one preset per account and school on the device and reconciles it with the cloud by
 * revision. Each operation starts in begin, which reads the identity afresh and bundles scope,
 * cloud and token as the work that the functions below pass along. A saved value is committed to
 * storage before it is pushed, so it outlives a failed request. After an await the work may be out
 * of date: isCurrent tells whether the same login still holds, and comparing scope.state with the
 * object taken earlier reveals a commit made meanwhile.
 */
import { ownerScope } from '../identity/people.ts'
import { flushScope, type SyncWork } from './flush.ts'
import { type CloudSettings, createPresetCloud } from './preset-cloud.ts'
import { openScope, type StorageSettings, type SyncScope } from './sync-scope.ts'
import type { PresetConflict, PresetStatus } from './sync-state.ts'

export interface SettingsIdentity {
  accountId: string
  schoolId: string
  token: string
}

export interface EngineSettings<Preset> extends CloudSettings<Preset>, StorageSettings<Preset> {
  storagePrefix: string
  readIdentity(): SettingsIdentity | null
  now(): number
}

/** One small setting of a teacher at a school, on the device first and in the cloud by revision number. */
export interface PresetSync<Preset> {
  value(): Preset | null
  /** Pushes what waits, takes what the cloud has, and gives the value to use. */
  pull(): Promise<Preset | null>
  /** Rejects only a value that is no such preset. */
  save(preset: Preset): Promise<PresetStatus>
  conflict(): PresetConflict<Preset> | null
  /** Reads the cloud's side of the conflict anew. */
  refreshConflict(): Promise<PresetStatus>
  resolveConflict(takeRemote: boolean): Promise<PresetStatus>
  status(): PresetStatus
}

export function createSyncEngine<Preset>(settings: EngineSettings<Preset>): PresetSync<Preset> {
  const { storagePrefix, readIdentity, whitelistPreset, now } = settings
  const cloud = createPresetCloud(settings)
  const scopes = new Map<string, SyncScope<Preset>>()

  // Overlapping calls share one scope object per key; a second one opened for the same key would
  // hold its own state and overwrite the other's commits. The token is not in the key, so a new
  // login of the same teacher at the same school continues with the same scope.
  function begin(): SyncWork<Preset> | undefined {
    const who = readIdentity()
    if (!who) return undefined
    const key = storagePrefix + ownerScope({ userId: who.accountId, schoolId: who.schoolId })
    const scope = scopes.get(key) ?? openScope(key, settings)
    scopes.set(key, scope)
    return { scope, cloud, token: who.token, isCurrent: () => isSameIdentity(who, readIdentity()) }
  }

  function asTeacher<Status>(operation: (work: SyncWork<Preset>) => Status): Status | 'not-authenticated' {
    const work = begin()
    return work ? operation(work) : 'not-authenticated'
  }

  return Object.freeze<PresetSync<Preset>>({
    value: () => begin()?.scope.state.value ?? null,
    async pull() {
      const work = begin()
      return work ? pull(work) : null
    },
    async save(preset) {
      // Checked before the identity, so an invalid preset rejects even while nobody is signed in.
      const value = whitelistPreset(preset)
      if (!value) throw new Error('计时预设无效')
      return asTeacher((work) => save(work, value, now()))
    },
    conflict: () => begin()?.scope.state.conflict ?? null,
    refreshConflict: async () => asTeacher(refreshConflict),
    resolveConflict: async (takeRemote) =>
      asTeacher((work) => (takeRemote ? takeTheirs(work) : keepOurs(work))),
    status: () => asTeacher(statusOf),
  })
}

async function pull<Preset>(work: SyncWork<Preset>): Promise<Preset | null> {
  const { scope, cloud, token, isCurrent } = work
  // The default is evaluated at each call and so reads the state of that moment. An explicit null
  // is kept, because a default replaces only undefined.
  const endWith = (status: PresetStatus, value = scope.state.value) => {
    scope.status = status
    return value
  }
  if (scope.storageFailed) return endWith('storage-failed', null)
  if (scope.state.authRequired) return endWith('not-authenticated')
  // What waits goes first, since taking the cloud's value now would replace the newer local one.
  if (scope.state.pending) {
    const flushed = await flushScope(work)
    if (!isCurrent()) return null
    if (flushed !== 'saved') return scope.state.value
  }
  if (scope.state.conflict) return endWith('conflict', scope.state.conflict.local)

  const before = scope.state
  const read = await cloud.read(token)
  if (!isCurrent()) return null
  // With A stored, a save of B during the read makes another state object; committing the A just
  // read would put it back over B.
  if (scope.state !== before) return scope.state.value
  switch (read.outcome) {
    case 'found':
      return scope.commit({ baseRevision: read.revision, value: read.value })
        ? endWith('saved')
        : before.value
    case 'missing':
      return endWith(null)
    case 'refused':
      return endWith('not-authenticated')
    case 'failed':
      return endWith('read-failed')
  }
}

/** While a conflict is open a save only replaces its local side. */
async function save<Preset>(work: SyncWork<Preset>, value: Preset, updatedAt: number): Promise<PresetStatus> {
  const { scope } = work
  const conflict = scope.state.conflict && { ...scope.state.conflict, local: value }
  const pending = conflict ? null : value
  // Clearing authRequired lets pull go to the cloud again after a refused push.
  if (!scope.commit({ value, pending, conflict, authRequired: false, updatedAt })) return 'storage-failed'
  return conflict ? remember(work, 'conflict') : flushScope(work)
}

async function refreshConflict<Preset>(work: SyncWork<Preset>): Promise<PresetStatus> {
  const { scope, cloud, token, isCurrent } = work
  const before = scope.state
  if (!before.conflict) return statusOf(work) ?? 'saved'
  const read = await cloud.read(token)
  if (!isCurrent()) return 'not-authenticated'
  if (scope.state !== before) return statusOf(work) ?? 'conflict'
  if (read.outcome === 'refused') return remember(work, 'not-authenticated')
  if (read.outcome !== 'failed') {
    // When the cloud has no value, remoteRevision keeps what it was, so keepOurs can still push on
    // a revision known before.
    const theirs =
      read.outcome === 'found' ? { remote: read.value, remoteRevision: read.revision } : { remote: null }
    if (!scope.commit({ conflict: { ...before.conflict, ...theirs } })) return 'storage-failed'
  }
  return remember(work, 'conflict')
}

function takeTheirs<Preset>(work: SyncWork<Preset>): PresetStatus {
  const { conflict, baseRevision } = work.scope.state
  if (!conflict) return 'saved'
  if (!conflict.remote) return 'conflict'
  const adopted = {
    baseRevision: conflict.remoteRevision ?? baseRevision,
    value: conflict.remote,
    pending: null,
    conflict: null,
  }
  return work.scope.commit(adopted) ? remember(work, 'saved') : 'storage-failed'
}

/** The local value is pushed on the cloud's revision, which must therefore be known. */
async function keepOurs<Preset>(work: SyncWork<Preset>): Promise<PresetStatus> {
  const { conflict } = work.scope.state
  if (!conflict) return 'saved'
  const { local, remoteRevision } = conflict
  // Compared with null because 0 is a known revision too.
  if (remoteRevision === null) return 'conflict'
  const rebased = { baseRevision: remoteRevision, value: local, pending: local, conflict: null }
  return work.scope.commit(rebased) ? flushScope(work) : 'storage-failed'
}

/**
 * The remembered status wins. A scope just opened has none, so after a restart the status is
 * derived from the stored state.
 */
function statusOf<Preset>({ scope: { status, state } }: SyncWork<Preset>): PresetStatus {
  if (status) return status
  if (state.conflict) return 'conflict'
  return state.pending ? 'queued' : null
}

function remember<Preset>({ scope }: SyncWork<Preset>, status: PresetStatus): PresetStatus {
  scope.status = status
  return status
}

/**
 * A new token counts as another identity, so work begun before a fresh login is no longer current.
 * When other is null the first comparison already fails and schoolId is not read.
 */
function isSameIdentity(one: SettingsIdentity, other: SettingsIdentity | null): boolean {
  return one.accountId === other?.accountId && one.schoolId === other.schoolId && one.token === other.token
}
