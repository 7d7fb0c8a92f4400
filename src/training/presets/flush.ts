/*
 * Brings the pending preset of one scope to the cloud, one push at a time. The scope is shared
 * state: it holds the running flush, the last status and the stored sync state, which changes only
 * through `commit`. Each push ends in going on, a stop with a reason, or a conflict that keeps
 * both values. Since the teacher may change during an await, `isCurrent` is asked again
 * afterwards.
 */
import type { Current } from '../identity/people.ts'
import type { PresetCloud } from './preset-cloud.ts'
import type { SyncScope } from './sync-scope.ts'
import type { PresetStatus, PresetSyncState } from './sync-state.ts'

/** One operation, for the teacher who was there when it began. */
export interface SyncWork<Preset> {
  scope: SyncScope<Preset>
  cloud: PresetCloud<Preset>
  token: string
  isCurrent: Current
}

/** Pushes until nothing is pending. It joins a flush with the same token, and waits for one with another. */
export async function flushScope<Preset>(work: SyncWork<Preset>): Promise<PresetStatus> {
  const { scope, token, isCurrent } = work
  if (scope.flushing?.token === token) return scope.flushing.ended
  if (scope.flushing) {
    // Starts over after the wait, because another caller may have begun a flush in the meantime.
    await scope.flushing.ended
    return isCurrent() ? flushScope(work) : 'not-authenticated'
  }
  if (!scope.state.pending) return restingStatus(scope.state)
  // pushAll runs at once up to its first await. Pending is set here, so its loop awaits at least
  // once and cannot clear `flushing` before this assignment.
  scope.flushing = { token, ended: pushAll(work) }
  return scope.flushing.ended
}

async function pushAll<Preset>(work: SyncWork<Preset>): Promise<PresetStatus> {
  const { scope } = work
  let stopped: PresetStatus = null
  while (!stopped && scope.state.pending) stopped = await pushOnce(work, scope.state.pending)
  scope.flushing = undefined
  scope.status = stopped ?? restingStatus(scope.state)
  return scope.status
}

/** Why the flush stops here; null when it may go on. */
async function pushOnce<Preset>(work: SyncWork<Preset>, sent: Preset): Promise<PresetStatus> {
  const { scope, cloud, token, isCurrent } = work
  if (!isCurrent()) return 'not-authenticated'
  const pushed = await cloud.push(token, scope.state.baseRevision, sent)
  // Every save makes a new object, so one with equal content counts as newer too.
  const isNewest = scope.state.pending === sent

  if (pushed.outcome === 'accepted') {
    // When a newer save arrived during the push, only the revision moves. If A is accepted as
    // revision 5 while B waits, B stays pending and is pushed next on base 5.
    const settled = isNewest && { value: sent, pending: null, conflict: null }
    if (!scope.commit({ baseRevision: pushed.revision, ...settled })) return 'storage-failed'
  }
  // Asked after the commit, so an accepted push is booked even if the teacher has left meanwhile.
  if (!isCurrent()) return 'not-authenticated'
  switch (pushed.outcome) {
    case 'accepted':
      return null
    case 'conflict':
      return holdConflict(work, sent, pushed.revision)
    case 'refused':
      // A refusal clears pending only when it concerns the newest value; a newer one stays
      // pending.
      return isNewest && !scope.commit({ pending: null, authRequired: true })
        ? 'storage-failed'
        : 'not-authenticated'
    case 'failed':
      return 'queued'
  }
}

async function holdConflict<Preset>(
  { scope, cloud, token, isCurrent }: SyncWork<Preset>,
  sent: Preset,
  toldRevision: number | null,
): Promise<PresetStatus> {
  const read = await cloud.read(token)
  if (!isCurrent()) return 'not-authenticated'
  if (read.outcome === 'refused')
    return scope.commit({ authRequired: true }) ? 'not-authenticated' : 'storage-failed'
  // Takes a save made during the push or the read, so the conflict holds the teacher's latest
  // value.
  const local = scope.state.pending ?? sent
  // If the read finds nothing usable, the remote value is null and the revision is the one told by
  // the push, which may be null too.
  const conflict =
    read.outcome === 'found'
      ? { local, remote: read.value, remoteRevision: read.revision }
      : { local, remote: null, remoteRevision: toldRevision }
  return scope.commit({ value: local, pending: null, conflict }) ? 'conflict' : 'storage-failed'
}

function restingStatus({ conflict }: PresetSyncState<unknown>): PresetStatus {
  return conflict ? 'conflict' : 'saved'
}
