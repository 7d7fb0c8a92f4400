import type { FitnessDetailRecord } from '../record.ts'
import type { StoreBase } from './base.ts'
import { type FitnessBatchMeta, findBatch, readIndex, registerBatch, updateIndex } from './batch-index.ts'
import { timeStamp } from './world.ts'

/** Rows whose batch the index has lost. */
export interface OrphanBatch {
  batch_id: string
  /** Voided rows count too. */
  count: number
  /** A few, by which the teacher may know the batch. */
  names: string[]
}

const NAMES_SHOWN = 5

/** Changes nothing; a database that cannot be read has no orphans. */
export async function orphanScan(base: StoreBase): Promise<OrphanBatch[]> {
  const rows = await base
    .open()
    .then((database) => database.getAll('records'))
    .catch((): FitnessDetailRecord[] => [])
  const index = readIndex(base.world.local)
  const orphans = new Map<string, OrphanBatch>()
  for (const { batch_id, match } of rows) {
    if (!batch_id || findBatch(index, batch_id)) continue
    const orphan = orphans.get(batch_id) ?? { batch_id, count: 0, names: [] }
    orphans.set(batch_id, orphan)
    orphan.count += 1
    if (match?.name && orphan.names.length < NAMES_SHOWN) orphan.names.push(match.name)
  }
  return [...orphans.values()]
}

/** Lists orphaned rows as a batch again, with what the teacher remembers of it. */
export function adoptOrphanBatch(
  base: StoreBase,
  batchId: string,
  patch?: Partial<FitnessBatchMeta> | null,
): Promise<FitnessBatchMeta> {
  return base.withLock(async () => {
    const orphan = (await orphanScan(base)).find(({ batch_id }) => batch_id === batchId)
    if (!orphan) throw new Error(`批次「${batchId}」不在掉出批次列表的明细中（可能已恢复或被其他窗口处理）`)
    return updateIndex(base.world.local, (index) => {
      if (findBatch(index, batchId)) throw new Error(`批次「${batchId}」已在索引中，无需恢复`)
      const meta: FitnessBatchMeta = {
        school_year: '',
        term: 1,
        round: '人工恢复',
        created_at: timeStamp(base.world),
        mid_state: false,
        restored_from_orphan: true,
        ...patch,
        batch_id: batchId,
        n: orphan.count,
      }
      registerBatch(index, meta)
      return meta
    })
  })
}
