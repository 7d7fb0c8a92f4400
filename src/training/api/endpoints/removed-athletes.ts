/*
 * Keeps a local list of athletes deleted in the cloud and uses it to explain why ids are missing
 * from a roster. A sync reads the stored watermark, fetches the pages since then, and stores list
 * and watermark only after the last page has come. Classifying runs such a sync and splits the ids
 * into removed and unseen, and the result can then be turned into warnings for the teacher.
 */
import { fieldsOf, isMap } from '../../../kit/plain-data.ts'
import { type AppStorage, ifStorageAllows } from '../../identity/app-storage.ts'
import { NO_OWNER } from '../../identity/identity.ts'
import type { TrainingApiClient } from '../client.ts'
import type { ApiEnvelope } from '../envelope.ts'
import { errorInfo } from '../error-classifier.ts'
import type { OperationIdStore } from '../operation-ids.ts'

export interface Removal {
  id: string
  removedAt: number
}

/** Why athletes are missing from a roster. `uncertain`: the cloud's list of removals could not be read. */
export interface MissingAthletes {
  removed: string[]
  unseen: string[]
  uncertain: boolean
}

export interface RemovedAthletes {
  /** All removals known after reading the new ones. A run that fails keeps nothing. */
  syncRemoved(): Promise<{ items: Removal[]; complete: true }>
  /** Never fails, and deletes nothing. */
  classifyMissingAthletes(ids: readonly string[]): Promise<MissingAthletes>
}

type RemovalPage = ApiEnvelope<Removal[]> & { truncated?: boolean; nextCursor?: string; serverTime?: number }

const MOST_PAGES = 200
const MOST_KEPT = 5000
const MOST_NAMES = 5

export function createRemovedAthletes(
  client: TrainingApiClient,
  ids: OperationIdStore,
  storage: AppStorage,
): RemovedAthletes {
  // Follows the cursors until a page is not marked `truncated`. `until` is that page's server
  // time, or the old `since` where the time is no finite number, so the watermark then stays put.
  async function readPages(since: number, mayRestart: boolean): Promise<{ found: Removal[]; until: number }> {
    const found: Removal[] = []
    let cursor = 'start'
    for (let count = 0; count < MOST_PAGES; count++) {
      let page: RemovalPage
      try {
        page = await client.get<RemovalPage>('/athletes/removed', { params: { since, cursor } })
      } catch (error) {
        // A message with `游标` (cursor) is taken as a refused cursor. Reading starts over from the
        // first page, without the pages found so far, and only once, as the second run gets
        // `false`. The errors thrown below lie outside this `try` and cause no restart.
        if (mayRestart && errorInfo(error).message.includes('游标')) return readPages(since, false)
        throw error
      }
      if (!page.success || !Array.isArray(page.data)) throw new Error('删除记录读取失败')
      found.push(...page.data)
      if (!page.truncated)
        return { found, until: Number.isFinite(page.serverTime) ? Number(page.serverTime) : since }
      if (!page.nextCursor) throw new Error('删除记录续页游标缺失，水位未推进')
      cursor = page.nextCursor
    }
    // After 200 pages with more to come, failing is the point: a partial result would move the
    // watermark past removals that were not read.
    throw new Error('删除记录过多，水位未推进')
  }

  const syncRemoved: RemovedAthletes['syncRemoved'] = async () => {
    const key = ids.scopedStorageKey('athlete-removed')
    if (!key) throw new Error(NO_OWNER)
    const { since, items } = readWatermark(storage.get(key))
    const { found, until } = await readPages(since, true)
    // Keyed by id, so a removal read twice stays one entry, with the time read last.
    for (const { id, removedAt } of found) items.set(id, removedAt)
    // Sorted oldest first, so the negative slice keeps the newest: of 5003 removals the three
    // oldest go.
    const kept = [...items].sort(([, one], [, other]) => one - other).slice(-MOST_KEPT)
    // The maximum keeps the watermark from moving back if the server reports an earlier time. List
    // and watermark go into one value, so they cannot drift apart.
    ifStorageAllows(() =>
      storage.set(key, { since: Math.max(since, until), items: Object.fromEntries(kept) }),
    )
    return { items: kept.map(([id, removedAt]) => ({ id, removedAt })), complete: true }
  }

  return {
    syncRemoved,
    async classifyMissingAthletes(asked) {
      // Without duplicates, so that nobody is named or counted twice in a warning.
      const missing = [...new Set(asked)]
      try {
        // With no ids to explain, the sync is skipped and no request is sent.
        const gone = new Set(missing.length > 0 ? (await syncRemoved()).items.map(({ id }) => id) : [])
        return {
          removed: missing.filter((id) => gone.has(id)),
          unseen: missing.filter((id) => !gone.has(id)),
          uncertain: false,
        }
      } catch {
        // With the list unread, no id may be called removed, so all go under `unseen`.
        return { removed: [], unseen: missing, uncertain: true }
      }
    },
  }
}

/** A warning line for the removed athletes and one for the unseen. */
export function describeMissingAthletes(
  { removed, unseen, uncertain }: MissingAthletes,
  nameOf: (id: string) => string,
): string[] {
  // Names at most five and then gives the full count: seven ids yield five names and `等 7 人`. An
  // empty list yields no line at all.
  const line = (ids: readonly string[], words: string) => {
    const names = ids.slice(0, MOST_NAMES).map((id) => nameOf(id))
    const more = ids.length > MOST_NAMES ? ` 等 ${ids.length} 人` : ''
    return ids.length > 0 ? [`${names.join('、')}${more} ${words}`] : []
  }
  return [
    ...line(
      removed,
      '已在云端被删除（不可恢复）。本机已有的成绩草稿和历史没有被自动删除，请自行核对后处理。',
    ),
    ...line(
      unseen,
      uncertain
        ? '暂时看不到，也无法确认是否已删除（删除记录读取失败）。不要据此删除或重建，请刷新后再看。'
        : '暂时看不到：云端没有删除记录，可能是名单没刷新、已转校或权限变化。没有任何数据被删除，请刷新后再看。',
    ),
  ]
}

/**
 * Without a finite `since` and a map of items, both start afresh: a watermark kept without its
 * list would skip the removals before it.
 */
function readWatermark(stored: unknown): { since: number; items: Map<string, number> } {
  const { since, items } = fieldsOf(stored)
  if (!Number.isFinite(since) || !isMap(items)) return { since: 0, items: new Map() }
  return { since: Number(since), items: new Map(Object.entries(items).map(([id, at]) => [id, Number(at)])) }
}
