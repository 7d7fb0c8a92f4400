import type { KeyStore } from '../../../kit/env/env.ts'
import { entryOf, fieldsOf, parseJson, setEntry } from '../../../kit/plain-data.ts'
import type { SpecialEntry } from '../batch/special-list.ts'
import type { ExemptEntry } from '../import/school-info.ts'
import type { StoredTables } from '../tables/lookup-tables.ts'
import { messageOf } from './errors.ts'
import { INDEX_KEY } from './storage-keys.ts'
import type { StoreWorld } from './world.ts'

/** One occasion of testing. Further fields that a caller puts here are kept. */
export interface FitnessBatchMeta {
  batch_id: string
  school_year?: string
  term?: number
  round?: string
  n?: number
  created_at?: string
  test_date?: string
  /** Imported while testing was still under way. */
  mid_state?: boolean
  /** A reported batch takes no saves and no voids. */
  reported_at?: string
  /** The time of the last save, in base 36. */
  _rev?: string
  archived_grade6?: number
  archived_at?: string
  restored_from_orphan?: boolean
}

export interface FitnessBatchIndex {
  /** Newest first. */
  batches: FitnessBatchMeta[]
  exempt: Record<string, ExemptEntry[]>
  special: SpecialEntry[]
  lookup?: StoredTables
}

/** A new list, or a function of a copy of the present one. */
export type ListChange<T> = T[] | ((present: T[]) => T[])

/** A fresh copy of the index. One that cannot be read is empty, and its batches' rows turn up as orphans. */
export function readIndex(local: KeyStore): FitnessBatchIndex {
  const index: Partial<FitnessBatchIndex> = fieldsOf(parseJson(local.get(INDEX_KEY)))
  const batches = Array.isArray(index.batches) ? index.batches : []
  return { ...index, batches, exempt: index.exempt ?? {}, special: index.special ?? [] }
}

export function writeIndexStrict(local: KeyStore, index: object): void {
  try {
    const text = JSON.stringify(index)
    local.set(INDEX_KEY, text)
    if (local.get(INDEX_KEY) !== text) throw new Error('写入后读回不一致')
  } catch (cause) {
    const reason = `${fieldsOf(cause)['name'] || 'Error'}: ${messageOf(cause)}`
    throw new Error(`体质健康数据索引保存失败（${reason}）——批次明细未登记，请清理存储空间后重试导入`, {
      cause,
    })
  }
}

/** For writes on which nothing else depends: the teacher is told, and the caller goes on. */
export function writeIndexOrAlert(world: StoreWorld, index: FitnessBatchIndex): void {
  try {
    world.local.set(INDEX_KEY, JSON.stringify(index))
  } catch (error) {
    world.alert(
      `体质健康数据索引保存失败（本地存储可能已满）：${messageOf(error)}\n建议：备份导出后清理旧批次。`,
    )
  }
}

/** Reads, changes and writes the index; gives what the change gave. */
export function updateIndex<T>(local: KeyStore, change: (index: FitnessBatchIndex) => T): T {
  const index = readIndex(local)
  const result = change(index)
  writeIndexStrict(local, index)
  return result
}

export function findBatch(
  { batches }: Pick<FitnessBatchIndex, 'batches'>,
  batchId: string,
): FitnessBatchMeta | undefined {
  return batches.find((batch) => batch?.batch_id === batchId)
}

/** Lists a batch, or lays its new fields over those that are listed. */
export function registerBatch(index: FitnessBatchIndex, meta: FitnessBatchMeta): void {
  const listed = findBatch(index, meta.batch_id)
  if (listed) Object.assign(listed, meta)
  else index.batches.push(meta)
  index.batches.sort(newestFirst)
}

export function newestFirst(
  a: { created_at?: string | undefined },
  b: { created_at?: string | undefined },
): number {
  const [first, second] = [a?.created_at ?? '', b?.created_at ?? '']
  return first === second ? 0 : first < second ? 1 : -1
}

export function exemptOf(index: FitnessBatchIndex, batchId: string): ExemptEntry[] {
  return entryOf(index.exempt, batchId) ?? []
}

export function setExempt(index: FitnessBatchIndex, batchId: string, change: ListChange<ExemptEntry>): void {
  setEntry(index.exempt, batchId, changed(exemptOf(index, batchId), change))
}

export function setSpecial(index: FitnessBatchIndex, change: ListChange<SpecialEntry>): void {
  index.special = changed(index.special, change)
}

function changed<T>(present: readonly T[], change: ListChange<T>): T[] {
  return typeof change === 'function' ? change([...present]) : change
}
