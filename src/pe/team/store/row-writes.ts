/*
 * Writes and deletes rows in the given stores, with a special path for results, because a change
 * to one can shift the personal best of its member. That path changes the rows first and then
 * recomputes the marks of the members concerned, within the same transaction. Other stores get
 * plain puts and deletes.
 */
import type { Connection, Fallbacks } from './connection.ts'
import { demandValidTime } from './judged-writes.ts'
import { markPBInTransaction, writeMarks } from './marking.ts'
import type { StoredRecord, StoreName, TeamRows } from './rows.ts'

/**
 * '成绩删除' gives 成绩删除失败 and 成绩删除已中止.
 */
const wordsFor = (work: string): Fallbacks => ({ failed: `${work}失败`, aborted: `${work}已中止` })

/** Rows written and deleted as they are; whoever's results change is marked anew in the same transaction. */
export function createRowWrites({ write }: Connection) {
  function putResults(results: readonly StoredRecord[]): Promise<void> {
    // Runs before the transaction opens; one invalid time refuses the whole batch.
    results.forEach(demandValidTime)
    return write(['records'], wordsFor('记录保存'), async (writing) => {
      const store = writing.objectStore('records')
      // A result that moves to another member changes the marks of both.
      const replaced: (StoredRecord | undefined)[] = await Promise.all(
        results.map((one) => store.get(one.record_id)),
      )
      // Follows the reads above: after the puts the old member ids would be gone.
      await Promise.all(results.map(async (result) => store.put(result)))
      await markPBInTransaction(
        writing,
        [...replaced, ...results].map((result) => result?.member_id),
      )
    })
  }

  async function putManyIn<Name extends StoreName>(
    name: Name,
    items: readonly TeamRows[Name][],
  ): Promise<number> {
    // An empty list opens no database.
    if (!items?.length) return 0
    if (name === 'records') await putResults(items as readonly StoredRecord[])
    else {
      await write([name], wordsFor('记录保存'), (writing) =>
        Promise.all(items.map(async (item) => writing.objectStore(name).put(item))),
      )
    }
    return items.length
  }

  const deleteRecord = (recordId: string): Promise<void> =>
    write(['records'], wordsFor('成绩删除'), async (writing) => {
      const store = writing.objectStore('records')
      const stored: StoredRecord | undefined = await store.get(recordId)
      // An id that is not stored is no error.
      if (!stored) return
      await store.delete(recordId)
      await markPBInTransaction(writing, [stored.member_id])
    })

  return {
    putManyIn,
    putIn: <Name extends StoreName>(name: Name, item: TeamRows[Name]) => putManyIn(name, [item]),
    deleteRecord,
    // Results take the path that also renews the member's marks.
    deleteIn: (name: StoreName, key: string): Promise<void> =>
      name === 'records'
        ? deleteRecord(key)
        : write([name], wordsFor('记录删除'), (writing) => writing.objectStore(name).delete(key)),

    /** For results that were written in another way. Gives the number of marks that changed. */
    async remarkPB(memberIds: readonly string[]): Promise<number> {
      if (!memberIds?.length) return 0
      return write(['records'], wordsFor('PB 标记重算'), (writing) => markPBInTransaction(writing, memberIds))
    },

    async clearRecords(teamId?: string | null, memberId?: string | null): Promise<number> {
      // With neither id nothing is deleted; an omitted filter does not mean all results.
      if (!teamId && !memberId) return 0
      // With both ids, either match is enough: the team's results go, and the member's from other
      // teams as well.
      const goes = (one: StoredRecord) =>
        (teamId && one.team_id === teamId) || (memberId && one.member_id === memberId)
      return write(['records'], wordsFor('成绩清空'), async (writing) => {
        const store = writing.objectStore('records')
        const all: StoredRecord[] = await store.getAll()
        const gone = all.filter(goes)
        await Promise.all(gone.map(({ record_id }) => store.delete(record_id)))
        // A member who has changed teams keeps the results of the other team.
        const touched = new Set(gone.map(({ member_id }) => member_id))
        // Gets the survivors from the list already read. A deleted row must stay out, as
        // writeMarks puts back any row whose mark it changes.
        await writeMarks(
          writing,
          all.filter((one) => touched.has(one.member_id) && !goes(one)),
        )
        return gone.length
      })
    },
  }
}
