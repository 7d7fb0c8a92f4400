/*
 * Checks the replies of the app's bridge and shapes them into what the page uses. Each accept
 * function takes an unknown reply apart with `fieldsOf` and either returns a complete result or
 * throws; nothing comes back in part. The two that return feeds also compare the account and
 * workspace with the lease, and store its key as `owner`, so that an entry stays tied to the
 * identity it was read under.
 */
import { type Fields, fieldsOf } from '../../../../../kit/plain-data.ts'
import type { AnalysisFeed } from '../../../../analysis/feed/feed.ts'
import { validateFeed } from '../../../../analysis/feed/feed-file.ts'
import type { Business } from '../../../../analysis/history/history-feed.ts'
import type { IdentityLease } from '../../../../analysis/lease.ts'
import type { NativeQueueSummary, QueueProjection } from '../../../../analysis/native-queue/project.ts'

export interface ApprovedComputer {
  requestId: string
  /** What the teacher knows the computer by. */
  displayId: string
}

interface SourceEntry {
  feed: AnalysisFeed
  /** The key of the lease under which it was read. */
  owner: string
  label: string
  /** The one business that the feed covers. */
  scope: Business
}

export interface SnapshotEntry extends SourceEntry {
  summary: Fields
  provenance: { snapshotId: string; sourceDeviceId: string; dataGeneration: unknown }
  nativeQueue?: never
}

/**
 * `nativeQueue` tells the two kinds of entry apart: it is true here and may not be set on a
 * `SnapshotEntry`.
 */
export interface QueueEntry extends SourceEntry {
  summary: NativeQueueSummary
  provenance: { sourceDeviceId: string; dataGeneration: string }
  nativeQueue: true
}

const BUSINESSES: readonly Business[] = ['fitness', 'final', 'entrance', 'team']

export const isHandle = (value: unknown): value is string =>
  typeof value === 'string' && value.length >= 1 && value.length <= 128

export function acceptDevices(reply: unknown): ApprovedComputer[] {
  const { devices } = fieldsOf(reply)
  if (Array.isArray(devices)) {
    const sound = devices
      .map(fieldsOf)
      .flatMap(({ requestId, displayId }) =>
        isHandle(requestId) && isHandle(displayId) ? { requestId, displayId } : [],
      )
    // Distinct sound ids are counted against the raw list, so one malformed or repeated device
    // refuses the whole list. Ids a, a and b give a set of 2 for 3 devices and fail; an empty list
    // passes.
    if (new Set(sound.map(({ requestId }) => requestId)).size === devices.length) return sound
  }
  throw new Error('电脑列表格式无效')
}

export function acceptSnapshot(reply: unknown, lease: IdentityLease, now: number): SnapshotEntry {
  const manifest = fieldsOf(fieldsOf(reply)['manifest'])
  // `dataGeneration` stays `unknown` in this provenance, whereas `acceptQueue` requires a string.
  const { expiresAt, snapshotId, sourceDeviceId, dataGeneration } = manifest
  const summary = fieldsOf(manifest['summary'])
  const { label } = summary
  // Yields undefined for a scope outside the list, which the check below refuses.
  const scope = BUSINESSES.find((business) => business === summary['scope'])
  // A numeric string fails the integer test before `Number` could convert it. An expiry equal to
  // `now` is already too old.
  const fresh = Number.isSafeInteger(expiresAt) && Number(expiresAt) > now
  const named =
    typeof snapshotId === 'string' && typeof sourceDeviceId === 'string' && typeof label === 'string'
  if (!isOwnedBy(lease, manifest) || !fresh || !named || !scope) {
    throw new Error('电脑资料的账号、学校或有效期不符，请重新读取')
  }
  const { feed } = fieldsOf(reply)
  // Comes before the cast to `AnalysisFeed` below, as a cast checks nothing when the code runs.
  validateFeed(feed)
  if (fieldsOf(fieldsOf(feed)['source'])['kind'] !== 'computer') throw new Error('电脑资料来源无效')
  return {
    feed: feed as AnalysisFeed,
    owner: lease.key,
    label: `电脑：${label}`,
    scope,
    summary,
    provenance: { snapshotId, sourceDeviceId, dataGeneration },
  }
}

/**
 * The feed and summary come from the projection, but the identity and provenance are read from the
 * raw reply.
 */
export function acceptQueue(
  reply: unknown,
  { feed, summary }: QueueProjection,
  lease: IdentityLease,
): QueueEntry {
  const { dataGeneration } = fieldsOf(reply)
  const owner = fieldsOf(fieldsOf(reply)['owner'])
  const { sourceDeviceId } = owner
  const named = typeof sourceDeviceId === 'string' && typeof dataGeneration === 'string'
  if (feed.source.kind !== 'native-queue' || !isOwnedBy(lease, owner) || !named) {
    throw new Error('本机登记资料的来源或身份不符，请重新读取')
  }
  return {
    feed,
    owner: lease.key,
    label: '本机登记',
    scope: 'fitness',
    summary,
    provenance: { sourceDeviceId, dataGeneration },
    nativeQueue: true,
  }
}

/**
 * Both ids must match, so the same account in another workspace is refused.
 */
const isOwnedBy = (lease: IdentityLease, { accountId, workspaceId }: Fields) =>
  accountId === lease.accountId && workspaceId === lease.workspaceId
