/*
 * Adds and corrects results, each inside one read-write transaction, so that a refusal thrown at
 * any step leaves nothing stored. Both paths look up the stored result, check the time and, if
 * asked, the session, read the member's other results and end in judgeAndStore. That step
 * recomputes the member's personal bests, stores the result with its mark and updates the marks of
 * the others.
 */
import { entryOf } from '../../../kit/plain-data.ts'
import { sameData } from '../../../kit/text/canonical-text.ts'
import { judgePB, type PbJudgement, recomputePB } from '../personal-bests.ts'
import { codedError, dayOf, recordTimeError } from '../results.ts'
import { isCancelled } from '../statuses.ts'
import type { Connection, Writing } from './connection.ts'
import { resultsOf, writeMarks } from './marking.ts'
import type { StoredRecord, StoreName, TeamRecord, TeamSessionRow } from './rows.ts'

interface SavedRecord {
  record: StoredRecord
  /** Null for a duplicate. */
  judge: PbJudgement | null
  duplicate: boolean
}

interface AddOptions {
  validateSession?: boolean
  /** Refuses a second result of a member's group; answers whether the caller's form still shows the truth. */
  firstForEntry?: () => boolean
}

const CORRECTABLE = ['event', 'raw_value', 'date', 'attempt', 'source', 'comp_id', 'comp_name', 'session_id']
const IDENTITY = ['record_id', 'team_id', 'member_id']

/** New results and corrections: each is checked, judged, stored and marked in one transaction. */
export function createJudgedWrites(connection: Connection, fresh: { uid(): string; now(): string }) {
  return {
    async addRecord(given: TeamRecord, options?: AddOptions): Promise<SavedRecord> {
      const { validateSession, firstForEntry } = options ?? {}
      // Fills in the caller's own object, so a repeated call with that object has the same id and
      // meets the stored result.
      const record = Object.assign(given, {
        record_id: given.record_id || fresh.uid(),
        created_at: given.created_at || fresh.now(),
      })
      // Without a session_id there is nothing to check, and the sessions store stays out of the
      // transaction.
      const strict = Boolean(validateSession && record.session_id)
      const words = { failed: '成绩写入失败', aborted: '成绩写入已中止' }
      return connection.write(storesFor(strict), words, async (writing) => {
        const stored = await storedResult(writing, record.record_id)
        // Comes before the checks: a repeat with the same id gets the stored result back, even if
        // its values differ now.
        if (stored) return { record: stored, judge: null, duplicate: true }
        demandValidTime(record)
        if (strict) await validateRecordSession(writing, record)
        const earlier = await resultsOf(writing, [record.member_id])
        if (firstForEntry) {
          // The rows are read in this transaction, so no other write can slip a result in between
          // this check and the put.
          if (earlier.some((one) => isSameGroup(one, record)))
            throw new Error('这名队员已有本组成绩，请在原记录核对。')
          // Asked after the reads, as the form may have changed while they ran.
          if (!firstForEntry()) throw new Error('队伍、课次或名单已变化，请重新核对。')
        }
        return judgeAndStore(writing, record, earlier)
      })
    },

    /** Succeeds only against an unchanged copy of the result. */
    async replaceRecord(
      expected: TeamRecord,
      replacement: TeamRecord,
      options?: Pick<AddOptions, 'validateSession'>,
    ): Promise<SavedRecord> {
      const id = expected?.record_id
      if (!id) throw conflict()
      const strict = Boolean(options?.validateSession)
      const words = { failed: '成绩更正失败', aborted: '成绩更正已中止' }
      return connection.write(storesFor(strict), words, async (writing) => {
        const stored = await storedResult(writing, id)
        if (!stored || !sameData(comparable(stored), comparable(expected))) throw conflict()
        // An identity field may be left out or empty; one that names another value is refused.
        // next is built from stored, so it keeps its identity either way.
        if (IDENTITY.some((name) => replacement[name] && replacement[name] !== stored[name])) throw conflict()
        const next = { ...stored }
        // undefined leaves a field as stored, whereas null replaces it, so session_id: null
        // detaches the session.
        for (const name of CORRECTABLE) if (replacement[name] !== undefined) next[name] = replacement[name]
        demandValidTime(next)
        // A result of the past can be corrected even after its session was cancelled.
        const moved = next.session_id !== stored.session_id || next.date !== stored.date
        if (strict && next.session_id && moved) await validateRecordSession(writing, next)
        // The old version has to go, or the result would compete with itself.
        const others = (await resultsOf(writing, [next.member_id])).filter((one) => one.record_id !== id)
        return judgeAndStore(writing, next, others)
      })
    },
  }
}

export function demandValidTime(record: TeamRecord): void {
  const refusal = recordTimeError(record)
  if (refusal) throw refusal
}

const storesFor = (strict: boolean): StoreName[] => (strict ? ['records', 'sessions'] : ['records'])

const conflict = () => codedError('record_conflict', '原成绩已删除或在其他页面更改，请刷新后重试')

/**
 * The mark is left out because a write to another result of the member can change it. The JSON
 * round trip drops undefined fields, so { comp_id: undefined } equals {}.
 */
const comparable = (record: TeamRecord): unknown =>
  JSON.parse(JSON.stringify({ ...record, is_pb: undefined }))

const storedResult = (writing: Writing, id: string): Promise<StoredRecord | undefined> =>
  writing
    .objectStore('records')
    .get(id)
    .catch((error) => Promise.reject(error ?? new Error('成绩读取失败')))

/**
 * Only the stored date passes through dayOf; the new one is compared as it is. Without a
 * session_id, a result of the same day counts whatever its session.
 */
const isSameGroup = (stored: TeamRecord, record: TeamRecord) =>
  stored.team_id === record.team_id &&
  stored.event === record.event &&
  dayOf(stored.date) === record.date &&
  (!record.session_id || stored.session_id === record.session_id)

async function validateRecordSession(writing: Writing, record: TeamRecord): Promise<void> {
  const session: TeamSessionRow | undefined = await writing
    .objectStore('sessions')
    .get(record.session_id ?? '')
    .catch((error) => Promise.reject(error ?? new Error('训练课次读取失败')))
  // An unknown session is refused like a cancelled one.
  if (session && session.team_id === record.team_id && session.date === record.date && !isCancelled(session))
    return
  throw codedError('record_session_conflict', '所选训练课次已取消或与当前队伍、日期不一致，请重新选择')
}

/** The caller is told the mark that is stored, which knows of days and of later results. */
async function judgeAndStore(
  writing: Writing,
  record: StoredRecord,
  others: StoredRecord[],
): Promise<SavedRecord> {
  // In the store's order, which decides between results of one day and attempt whenever they are read again.
  const all = [...others, record].sort((a, b) => (a.record_id < b.record_id ? -1 : 1))
  const judge = judgePB(others, record)
  judge.is_pb = entryOf(recomputePB(all), record.record_id)?.is_pb ?? judge.is_pb
  // Set before the put, so the row is stored with its mark and writeMarks, which gets the same
  // object, finds it unchanged.
  record.is_pb = judge.is_pb
  await writing.objectStore('records').put(record)
  await writeMarks(writing, all)
  return { record, judge, duplicate: false }
}
