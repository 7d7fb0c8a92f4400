/*
 * Replaces the attendance rows of one session inside a single transaction: the old rows are read
 * and deleted, then the new ones put. The second method also stores the session, after comparing
 * both session and attendance with the copies that the caller was shown; a difference throws and
 * nothing is written.
 */
import { listOf } from '../../../kit/plain-data.ts'
import { sameData } from '../../../kit/text/canonical-text.ts'
import { codedError } from '../results.ts'
import type { Connection, Writing } from './connection.ts'
import type { TeamAttendanceRow, TeamSessionRow } from './rows.ts'

type Rows = readonly TeamAttendanceRow[]

/** The attendance of one session is replaced whole. Both give the number of rows written. */
export function createRollCall({ write }: Connection) {
  return {
    replaceAttendanceSession: (sessionId: string, rows: Rows) =>
      write(['attendance'], { failed: '考勤替换失败', aborted: '考勤替换已中止' }, async (writing) =>
        replace(writing, await rowsOf(writing, sessionId), rows),
      ),

    /** Only while session and attendance are as the teacher saw them: an older panel never wins. */
    replaceAttendanceAndSession(
      sessionId: string,
      expectedSession: TeamSessionRow,
      expectedAttendance: Rows,
      rows: Rows,
      nextSession: TeamSessionRow,
    ) {
      const words = { failed: '点名原子保存失败', aborted: '点名原子保存已中止' }
      return write(['attendance', 'sessions'], words, async (writing) => {
        const sessions = writing.objectStore('sessions')
        const session = await sessions.get(sessionId)
        // A deleted session counts as a conflict too.
        if (!session || !sameData(session, expectedSession))
          throw conflict('课时已在其他页面更新，请刷新后重试')
        const stored = await rowsOf(writing, sessionId)
        // A different order is no conflict, so both sides are sorted by attend_id first.
        if (!sameData(byId(stored), byId(expectedAttendance)))
          throw conflict('课时考勤已在其他页面更新，请刷新后重试')
        await sessions.put(nextSession)
        return replace(writing, stored, rows)
      })
    },
  }
}

const conflict = (message: string) => codedError('rollcall_conflict', message)

const byId = (rows: Rows) =>
  [...listOf(rows)].sort((a, b) => (String(a.attend_id) < String(b.attend_id) ? -1 : 1))

/**
 * Rows without a session_id, recorded by date only, do not match and so survive a replacement.
 */
async function rowsOf(writing: Writing, sessionId: string): Promise<Rows> {
  const all: Rows = await writing.objectStore('attendance').getAll()
  return all.filter(({ session_id }) => session_id === sessionId)
}

async function replace(writing: Writing, old: Rows, rows: Rows): Promise<number> {
  const store = writing.objectStore('attendance')
  // Deletes come first because a row may keep its id: from x, y to y, z, a later delete would
  // remove the new y. The result is 2, the number put.
  await Promise.all(old.map(({ attend_id }) => store.delete(attend_id)))
  return (await Promise.all(listOf(rows).map(async (row) => store.put(row)))).length
}
