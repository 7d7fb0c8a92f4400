import { entryOf } from '../../../kit/plain-data.ts'
import { recomputePB } from '../personal-bests.ts'
import type { Writing } from './connection.ts'
import type { StoredRecord } from './rows.ts'

/** The stored results of these members. There is no index: the store is read whole, in one request. */
export async function resultsOf(writing: Writing, memberIds: Iterable<unknown>): Promise<StoredRecord[]> {
  const wanted = new Set(memberIds)
  const all: StoredRecord[] = await writing.objectStore('records').getAll()
  return all.filter(({ member_id }) => wanted.has(member_id))
}

/**
 * Gives the results, which must be all of their members', the marks that they deserve, and tells how many
 * changed. They are read in the same transaction, so no deleted result can come back as an old copy.
 */
export async function writeMarks(writing: Writing, results: readonly StoredRecord[]): Promise<number> {
  const marks = recomputePB(results)
  const changed = results.flatMap((result) => {
    const mark = entryOf(marks, result.record_id)
    return mark && mark.is_pb !== result.is_pb ? [{ ...result, is_pb: mark.is_pb }] : []
  })
  await Promise.all(changed.map((result) => writing.objectStore('records').put(result)))
  return changed.length
}

export const markPBInTransaction = async (writing: Writing, memberIds: Iterable<unknown>): Promise<number> =>
  writeMarks(writing, await resultsOf(writing, memberIds))
