/*
 * Moves the rows of grade 6 out of a batch into a new archive and returns the package for the
 * teacher to keep. archiveGrade6 takes the lock, does the checks and wraps the work in a snapshot
 * of the store. archiveGrade6Locked splits the rows, builds the package, updates both lists in
 * storage and writes the rows last. If one of these writes fails, the texts of the two lists are
 * put back before the error goes on.
 */
import type { ExemptEntry } from '../../import/school-info.ts'
import type { FitnessDetailRecord } from '../../record.ts'
import type { StoreBase } from '../base.ts'
import {
  exemptOf,
  type FitnessBatchMeta,
  findBatch,
  readIndex,
  registerBatch,
  setExempt,
  updateIndex,
} from '../batch-index.ts'
import { loadBatch, replaceBatchRows } from '../batch-rows.ts'
import { afterUndoing } from '../rollback.ts'
import { ARCHIVE_INDEX_KEY, INDEX_KEY, putBack } from '../storage-keys.ts'
import { type StoreWorld, timeStamp } from '../world.ts'
import { ARCHIVE_FORMAT, type ArchiveContent, archiveRowsOf, registerArchive } from './archives.ts'
import { refuseWhileBound, underSnapshot } from './restore.ts'

/** The file that the teacher keeps of a year's leavers. */
export interface FitnessArchivePackage extends ArchiveContent {
  format: typeof ARCHIVE_FORMAT
  /**
   * The batch's n as listed before the move, while n below counts the leavers.
   */
  source_n: number | undefined
  exported_at: string
  n: number
  exempt: ExemptEntry[]
}

interface Graduation {
  /** Null when the batch has no leavers. */
  pkg: FitnessArchivePackage | null
  removed: number
}

const LAST_GRADE = 6

export function splitArchive<T extends FitnessDetailRecord>(
  rows: readonly T[],
): { keep: T[]; archived: T[] } {
  // Number() makes "6" and 6 equal here; a grade that is no number becomes NaN, so its row is
  // kept.
  const leaves = (row: T) => Number(row.grade) === LAST_GRADE
  return { keep: rows.filter((row) => !leaves(row)), archived: rows.filter(leaves) }
}

export function buildArchivePackage(
  world: Pick<StoreWorld, 'clock' | 'random'>,
  meta: FitnessBatchMeta,
  rows: readonly FitnessDetailRecord[],
  exempt?: readonly ExemptEntry[] | null,
): FitnessArchivePackage {
  const { archived } = splitArchive(rows)
  // A clock at 5000 and a fraction of 0.25 give the id "arch-5000-2500".
  return {
    format: ARCHIVE_FORMAT,
    archive_id: `arch-${world.clock.now()}-${Math.floor(world.random.fraction() * 10_000)}`,
    school_year: meta.school_year,
    term: meta.term,
    round: meta.round,
    source_batch_id: meta.batch_id,
    source_n: meta.n,
    exported_at: timeStamp(world),
    n: archived.length,
    records: archived,
    exempt: (exempt ?? []).filter((entry) => !staysAtSchool(entry)),
  }
}

/** Moves a batch's sixth grade into an archive of its own, where it no longer counts in this year's figures. */
export function archiveGrade6(base: StoreBase, batchId: string): Promise<Graduation> {
  return base.withLock(async () => {
    // Both checks come before the snapshot, which reads the whole store.
    await refuseWhileBound(base)
    listedBatch(base, batchId)
    const work = () => archiveGrade6Locked(base, batchId)
    return underSnapshot(base, `archiveGrade6:${batchId}`, work, '归档失败后的持久快照回滚也失败')
  })
}

export async function archiveGrade6Locked(base: StoreBase, batchId: string): Promise<Graduation> {
  const { local } = base.world
  const meta = listedBatch(base, batchId)
  const rows = await loadBatch(base, batchId)
  const { keep, archived } = splitArchive(rows)
  if (archived.length === 0) return { pkg: null, removed: 0 }
  const exempt = exemptOf(readIndex(local), batchId)
  const pkg = buildArchivePackage(base.world, meta, archived, exempt)

  // Taken before the first write, as both failure paths below need the old texts.
  const texts = [INDEX_KEY, ARCHIVE_INDEX_KEY].map((key) => [key, local.get(key)] as const)
  const putTextsBack = () => {
    for (const [key, text] of texts) putBack(local, key, text)
  }
  try {
    updateIndex(local, (index) => {
      // Adds to earlier moves: with 30 archived before and 12 now, the batch shows 42.
      const archived_grade6 = (meta.archived_grade6 ?? 0) + archived.length
      registerBatch(index, {
        batch_id: batchId,
        n: keep.length,
        archived_grade6,
        archived_at: pkg.exported_at,
      })
      if (exempt.length > 0) setExempt(index, batchId, exempt.filter(staysAtSchool))
    })
    registerArchive(base, pkg)
  } catch (cause) {
    throw await afterUndoing(cause, '归档元数据回滚失败', putTextsBack)
  }
  try {
    await replaceBatchRows(base, batchId, keep, { archiveRows: archiveRowsOf(pkg) })
  } catch (cause) {
    throw await afterUndoing(cause, '归档索引回滚失败', putTextsBack)
  }
  return { pkg, removed: archived.length }
}

/**
 * An entry without a grade does not stay: it goes into the package, whose filter is the exact
 * opposite of the one for the index. So no entry is lost or kept twice.
 */
const staysAtSchool = ({ grade }: ExemptEntry) => Boolean(grade) && Number(grade) !== LAST_GRADE

function listedBatch(base: StoreBase, batchId: string): FitnessBatchMeta {
  const meta = findBatch(readIndex(base.world.local), batchId)
  if (!meta) throw new Error('批次不存在')
  return meta
}
