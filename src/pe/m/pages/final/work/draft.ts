/*
 * Turns a sheet into the plain object that is stored as its draft, and back. `draftOf` writes some
 * members under other names, and `sheetOf` has to read the same ones, checking each since a stored
 * draft may be old or damaged. `placeOf` recovers what a sheet does not hold, so that a draft can
 * be rewritten without its page.
 */
import { entryOf, fieldsOf, isMap, listOf, textOf } from '../../../../../kit/plain-data.ts'
import { readStoredRound, storedRound } from '../../../score-page/heat/stored-round.ts'
import { readChoice } from '../../../timing/run-roster/groups.ts'
import type { Sheet, Submission, TermEndScoreRow } from './sheet.ts'

export const DRAFT_KIND = 'final'

/**
 * Spreading this shares its arrays and its Map between sheets, so they must be replaced, never
 * changed in place.
 */
export const EMPTY_SHEET: Sheet = {
  taskRevision: null,
  taskRuleFingerprint: null,
  ids: [],
  date: '',
  dateChosen: false,
  pending: [],
  recorded: [],
  unsent: [],
  carriers: new Map(),
  current: '',
  interrupted: null,
  rawValue: null,
  input: '',
  laps: [],
  runGroup: null,
}

/** What a draft says beside the sheet, and only the page that shows it knows. */
export interface DraftPlace {
  /** Names the exam and item that the round belongs to. */
  pid: string
  /** The current student's place in the list. */
  current: number
}

export function draftOf(sheet: Sheet, { pid, current }: DraftPlace): object {
  const { taskRevision, taskRuleFingerprint, ids, date, pending, recorded, laps } = sheet
  // Splits the Map into two plain objects: a carrier with qid `q1` and sid `s1` under key `a`
  // gives receipts `{a: 'q1'}` and sids `{a: 's1'}`.
  const byStudent = (member: 'qid' | 'sid') =>
    Object.fromEntries([...sheet.carriers].map(([key, carrier]) => [key, carrier[member]]))
  return {
    taskRevision,
    taskRuleFingerprint,
    ids,
    date,
    pending,
    recorded,
    // Earlier versions locked the item with a marker here.
    submission: null,
    current,
    currentRef: sheet.current || undefined,
    rawValue: sheet.rawValue,
    input: sheet.input,
    run: storedRound(pid, laps),
    runGroup: sheet.runGroup,
    receipts: byStudent('qid'),
    sids: byStudent('sid'),
    unsent: sheet.unsent,
    dateChosen: sheet.dateChosen || undefined,
    interruptedRef: sheet.interrupted ?? undefined,
  }
}

export function placeOf(draft: unknown): DraftPlace {
  const { run, current } = fieldsOf(draft)
  // A place that is missing or no number becomes 0, the top of the list; -1, for a student not
  // listed, stays.
  return { pid: readStoredRound(run).pid, current: Number(current) || 0 }
}

/** The sheet that a draft holds; nothing for what is no draft of this page. */
export function sheetOf(stored: unknown): Sheet | undefined {
  if (!isMap(stored) || !Array.isArray(stored['ids'])) return undefined
  const { taskRevision, taskRuleFingerprint, rawValue, input, runGroup, interruptedRef } = stored
  // The receipts decide which carriers come back: a sid whose key has no receipt is dropped.
  const sids = fieldsOf(stored['sids'])
  // `rawValue` counts only while it agrees with the typed text. Input `18` beside raw value `185`
  // gives null and keeps `18` as typed; a draft without input takes the raw value for both.
  return {
    taskRevision: typeof taskRevision === 'number' ? taskRevision : null,
    taskRuleFingerprint: textOf(taskRuleFingerprint) || null,
    ids: stored['ids'].map(textOf),
    date: textOf(stored['date']),
    dateChosen: stored['dateChosen'] === true,
    pending: rowsOf(stored['pending']),
    recorded: rowsOf(stored['recorded']),
    unsent: listOf(stored['unsent']).filter(isSubmission),
    carriers: new Map(
      Object.entries(fieldsOf(stored['receipts'])).map(([key, qid]) => [
        key,
        { qid: textOf(qid), sid: textOf(entryOf(sids, key)) },
      ]),
    ),
    current: textOf(stored['currentRef']),
    interrupted: typeof interruptedRef === 'string' ? interruptedRef : null,
    rawValue: textOf(input ?? rawValue) === textOf(rawValue) ? textOf(rawValue) || null : null,
    input: textOf(input ?? rawValue),
    laps: readStoredRound(stored['run']).laps,
    runGroup: isMap(runGroup) ? readChoice(runGroup) : null,
  }
}

/**
 * A row needs a student id or a name, else it belongs to nobody and is dropped. A missing gender
 * becomes empty.
 */
function rowsOf(list: unknown): TermEndScoreRow[] {
  return listOf(list)
    .map(fieldsOf)
    .map(({ student_uid, name, className, gender = '', raw }) => ({
      student_uid: textOf(student_uid),
      name: textOf(name),
      className: textOf(className),
      gender,
      raw: textOf(raw),
    }))
    .filter((row) => row.student_uid || row.name)
}

/**
 * Entries that fail this are left out of `unsent`. An empty list of rows passes, and the members
 * of a row are not looked at.
 */
function isSubmission(value: unknown): value is Submission {
  const { qid, payload } = fieldsOf(value)
  const { rows } = fieldsOf(payload)
  return typeof qid === 'string' && Array.isArray(rows) && rows.every(isMap)
}
