/*
 * Turns the work on one exam into the plain object that the phone stores as its draft, and turns
 * such an object back into work. The head written with it records the rules and the class it was
 * made under; reading does not judge these, so fitting the draft to the present exam is a separate
 * step that follows. Writing and reading mirror each other: a member added on one side is lost
 * unless the other side knows it too.
 */
import { entryOf, type Fields, fieldsOf, isMap, listOf, textOf } from '../../../../../kit/plain-data.ts'
import { readStoredRound, storedRound } from '../../../score-page/heat/stored-round.ts'
import type { Exam } from '../opening/exam.ts'
import { sexOf } from './pupils.ts'
import type { PhoneRecord } from './record.ts'
import { type Attempt, type Numbered, typedText, type Withdrawal, type Work } from './state.ts'

/**
 * Part of how stored drafts are found again; with another value the existing ones would no longer
 * be read.
 */
export const DRAFT_KIND = 'entrance'

/** A draft of another region, cohort or task has another id, and stays where it is. */
export function draftId({ roster, standard, task }: Exam): string {
  // The region, cohort and standard follow the class, so two regions never share a draft on one
  // phone.
  const id = [roster.key, standard.region_code, standard.cohort_year, standard.standard_id].join(':')
  return task ? `${id}:t:${task.task_id}` : id
}

/** What a draft was made under. */
export function draftHead({ task, fingerprint, snapshotKey, pupils }: Exam) {
  // The members are compared one by one as JSON text when a draft is read. The ids are sorted so
  // that a mere change of order in the class does not count as another class.
  return {
    v: 1,
    taskRevision: task?.revision ?? null,
    taskRuleFingerprint: task?.ruleFingerprint ?? null,
    standardFingerprint: fingerprint,
    standard_snapshot_key: snapshotKey,
    rosterIds: pupils.all.map(({ refKey }) => refKey).sort(),
  }
}

/**
 * Splits each attempt in two: the record goes into `rows`, and what concerns its sending into
 * `scoreReceipts` under the record's id, where `attemptOf` looks it up again.
 */
export function draftOf(head: ReturnType<typeof draftHead>, work: Work): object {
  const { rows, round } = work
  return {
    ...head,
    rows: rows.map(({ record }) => record),
    scoreReceipts: Object.fromEntries(
      rows.map(({ record, qid, destination, place }) => [
        record.record_id,
        { qid, destination, queued: true, place },
      ]),
    ),
    entryDrafts: work.typed,
    currentRef: work.selected,
    gender: work.sex,
    projectId: work.projectId,
    raw: typedText(work),
    run: round ? storedRound(round.projectId, round.laps) : null,
    runGroup: work.group ?? null,
    unsent: work.unsent,
    withdrawals: work.withdrawals,
  }
}

/** The work in a stored draft, whether or not it fits the class as it is now. */
export function workOf(draft: Fields): Work {
  // A member of the wrong kind becomes an empty one instead of failing. An unreadable sex becomes
  // '男', which fitting notices because it compares the result with the stored value.
  const { rows, scoreReceipts, entryDrafts, currentRef, gender, projectId, run, runGroup } = draft
  const typed = Object.entries(fieldsOf(entryDrafts)).map(([key, text]) => [key, textOf(text)] as const)
  return {
    rows: having<PhoneRecord>('record_id', rows).map((record, at) => attemptOf(record, scoreReceipts, at)),
    unsent: unsentIn(draft),
    withdrawals: having<Withdrawal>('recordId', draft['withdrawals']),
    typed: Object.fromEntries(typed.filter(([, text]) => text)),
    selected: textOf(currentRef),
    sex: sexOf(gender) ?? '男',
    projectId: textOf(projectId),
    round: roundOf(run),
    group: isMap(runGroup) ? runGroup : undefined,
  }
}

/**
 * An entry needs both its `qid` and a payload that is a map; others are passed over.
 */
export function unsentIn(draft: Fields): Numbered[] {
  return having<Numbered>('qid', draft['unsent']).filter(({ payload }) => isMap(payload))
}

/**
 * Without a stored place, the position among the readable rows serves: the third gets 2.
 */
function attemptOf(record: PhoneRecord, references: unknown, at: number): Attempt {
  const { qid, destination, place } = fieldsOf(entryOf(fieldsOf(references), record.record_id))
  return {
    record,
    qid: textOf(qid),
    destination: textOf(destination),
    place: typeof place === 'number' ? place : at,
  }
}

/**
 * A round without laps counts as no round, just as `draftOf` stores null for none.
 */
function roundOf(stored: unknown): Work['round'] {
  const { pid, laps } = readStoredRound(stored)
  return laps.length > 0 ? { projectId: pid, laps } : undefined
}

/** The entries of a stored list that have their name. */
function having<Entry>(name: keyof Entry & string, list: unknown): Entry[] {
  return listOf(list).filter((entry) => typeof fieldsOf(entry)[name] === 'string') as Entry[]
}
