/*
 * Fills the team store with 20,000 results and times adding one more, against a cursor's walk over
 * the same records. One function makes both the stored and the added results from a running
 * number, so the new ones carry on where the stored ones end.
 */
import { browserEnv } from '../../src/kit/env/browser-env.ts'
import { createTeamStore } from '../../src/pe/team/store/store.ts'
import type { CodeMeasure } from '../measure.ts'

const STORED = 20_000
const MEMBERS = 200

/** A new result is judged and marked within its transaction, against one bare walk over the same store. */
const teamRecord: CodeMeasure = {
  of: 'addRecord beside 20,000 results',
  limit: { times: 2 },
  async prepare() {
    // The later property replaces the environment's own alert, so a message from the store shows
    // nothing during the runs.
    const store = createTeamStore({ ...browserEnv(), alert: () => undefined })
    // Number 401 gives member-1, the value 15,519 and 3 January 2025. Values stay between 12,000
    // and 15,999, and the day moves on after every 200 results.
    const result = (count: number) => ({
      team_id: 'track',
      member_id: `member-${count % MEMBERS}`,
      event: '100m',
      raw_value: 12_000 + ((count * 7919) % 4000),
      date: new Date(Date.UTC(2025, 0, 1 + Math.floor(count / MEMBERS))).toISOString().slice(0, 10),
    })
    const stored = Array.from({ length: STORED }, (_, count) => ({
      ...result(count),
      record_id: `r${count}`,
    }))
    await store.putManyIn('records', stored)
    const database = await store.open()
    // The first added result falls on day 101, later than any stored one, and each run takes a new
    // number.
    let added = STORED
    return { run: () => store.addRecord(result(added++)), reference: () => walk(database) }
  },
}

export default teamRecord

function walk(database: IDBDatabase): Promise<void> {
  return new Promise((resolve, reject) => {
    const request = database.transaction('records').objectStore('records').openCursor()
    // Each continue fires success again with the next record; past the last one the result is null
    // and the walk ends.
    request.onsuccess = () => (request.result?.value ? request.result.continue() : resolve())
    request.onerror = () => reject(request.error)
  })
}
