/*
 * Turns a team's work into the plain object that is stored as its draft, and turns such an object
 * back into work. The Maps of marks and lists become objects keyed by member id and by event on
 * the way out, and Maps again on the way in. Reading trusts no field: a value of the wrong type
 * falls back to an empty or neutral one. The stamp of task version and roster travels with the
 * work, so that whoever reads the draft can compare it with the present ones.
 */
import { type Fields, fieldsOf, isMap, mapsIn, textOf } from '../../../../../kit/plain-data.ts'
import { normalizeAttendanceSession } from '../../../../../kit/time/cloud-days.ts'
import { outgoingOf } from '../../../recording/sending/outgoing.ts'
import { isDate } from '../../../shell/schedule/times.ts'
import { legacyEditorInput, scoreEditorInput } from '../scores/values.ts'
import { type EventList, type Mark, markedAs, shownList, type TeamWork } from './state.ts'

export const DRAFT_KIND = 'team'

/** What a draft was made for. */
export interface DraftStamp {
  taskRevision: unknown
  taskRuleFingerprint: unknown
  /** The members' ids, sorted. */
  ids: readonly string[]
}

export interface TeamDraft {
  stamp: DraftStamp
  work: TeamWork
}

/** The stored form. The training application takes over the cloud's drafts, and refuses unknown members. */
export function writeDraft({ stamp, work }: TeamDraft): object {
  // The shown event gets an entry even if nothing was entered for it yet. Its list is written
  // twice: among `eventDrafts` and, through `shown`, as fields of the draft itself.
  const lists = new Map(work.lists).set(work.event, shownList(work))
  const shown = storedList(work.event, shownList(work))
  return {
    ...stamp,
    date: work.date,
    sessionId: work.sessionId,
    attSession: work.attSession,
    event: work.event,
    eventChosen: work.eventChosen,
    tab: work.tab,
    ...storedMarks(work),
    ...shown,
    eventDrafts: Object.fromEntries([...lists].map(([event, list]) => [event, storedList(event, list)])),
    attDay: work.attDay,
    attRetry: work.attRetry,
    cloudRetry: work.cloudRetry,
    outgoing: work.outgoing,
    ...(work.sentCalls.length > 0 && {
      sentCalls: work.sentCalls.map(({ marks, ...call }) => ({ ...call, ...storedMarks({ marks }) })),
    }),
  }
}

function storedMarks(work: Pick<TeamWork, 'marks'>) {
  // Each id is stored with the value 1, as in `{ m1: 1 }`; `readMarks` looks at the keys alone.
  const flags = (kind: Mark['kind']) => Object.fromEntries(markedAs(work, kind).map((id) => [id, 1]))
  const leaves = [...work.marks].flatMap(([id, mark]) =>
    mark.kind === 'leave' ? [[id, { reason: mark.reason, return_date: mark.return_date }]] : [],
  )
  return { absent: flags('absent'), late: flags('late'), leave: Object.fromEntries(leaves) }
}

/**
 * The typed text passes through `scoreEditorInput` here and through `legacyEditorInput` in
 * `readList`, so both directions depend on the event that the list belongs to.
 */
const storedList = (event: string, list: EventList) => ({
  pending: list.pending,
  selectedMemberId: list.selectedMemberId,
  rawValue: scoreEditorInput(list.rawValue, event),
  fromStopwatch: list.fromStopwatch,
  editingIndex: list.editingIndex,
})

/** Nothing for what is no draft of this page. */
export function readDraft(stored: unknown): TeamDraft | undefined {
  // The array of ids is the one thing a draft must have. Whatever else is missing gets a default
  // further down.
  if (!isMap(stored) || !Array.isArray(stored['ids'])) return undefined
  const event = textOf(stored['event']) || '100m'
  // The draft's own fields hold the shown event's list. It is set last into `lists`, so it wins
  // over an entry for the same event in `eventDrafts`.
  const shown = readList(event, stored)
  const aside = Object.entries(fieldsOf(stored['eventDrafts']))
  const marks = readMarks(stored)
  // Without a stored `eventChosen`, the event counts as chosen if its list has pending rows.
  // `attDay` survives only as a valid date and beside at least one mark.
  const { attDay, eventChosen } = stored
  return {
    stamp: {
      taskRevision: stored['taskRevision'] ?? null,
      taskRuleFingerprint: stored['taskRuleFingerprint'] ?? null,
      ids: stored['ids'].map(textOf),
    },
    work: {
      date: textOf(stored['date']),
      sessionId: textOf(stored['sessionId']),
      attSession: normalizeAttendanceSession(stored['attSession']) || '',
      event,
      eventChosen: eventChosen === undefined ? shown.pending.length > 0 : eventChosen === true,
      tab: stored['tab'] === 'record' ? 'record' : 'attend',
      marks,
      lists: new Map(aside.map(([key, list]) => [key, readList(key, fieldsOf(list))])).set(event, shown),
      attDay: marks.size > 0 && isDate(attDay) ? textOf(attDay) : '',
      attRetry: textsOf(stored['attRetry'], ['opId', 'fp']),
      cloudRetry: textsOf(stored['cloudRetry'], ['sid', 'fp']),
      outgoing: outgoingOf(stored),
      sentCalls: mapsIn(stored['sentCalls']).map((call) => ({
        date: textOf(call['date']),
        sessionId: textOf(call['sessionId']),
        marks: readMarks(call),
        carried: call['carried'] === true,
      })),
    },
  }
}

function readList(event: string, stored: Fields): EventList {
  // A row without a numeric time gets 0, which `firstEvent` takes for a result of an earlier day.
  const pending = mapsIn(stored['pending']).map(({ member_id, name, rawInput, at }) => ({
    member_id: textOf(member_id),
    name: textOf(name),
    rawInput: textOf(rawInput),
    at: typeof at === 'number' ? at : 0,
  }))
  const rawValue = legacyEditorInput(textOf(stored['rawValue']), event)
  // An index that points at no row would correct nothing, so it becomes -1: with two rows, 1 stays
  // and 2 does not.
  const editing = stored['editingIndex']
  return {
    pending,
    selectedMemberId: textOf(stored['selectedMemberId']),
    rawValue,
    fromStopwatch: stored['fromStopwatch'] === true && rawValue !== '',
    editingIndex: typeof editing === 'number' && pending[editing] ? editing : -1,
  }
}

function readMarks(stored: Fields): Map<string, Mark> {
  const marks = new Map<string, Mark>()
  for (const kind of ['absent', 'late'] as const) {
    for (const id of Object.keys(fieldsOf(stored[kind]))) marks.set(id, { kind })
  }
  // Leave is read last, so a member stored both as absent and on leave ends up on leave.
  for (const [id, leave] of Object.entries(fieldsOf(stored['leave']))) {
    const { reason, return_date } = fieldsOf(leave)
    marks.set(id, { kind: 'leave', reason: textOf(reason) || '请假', return_date: textOf(return_date) })
  }
  return marks
}

/**
 * All or nothing: if one name lacks a string, the result is null, so no half-filled retry is ever
 * used. Other keys are dropped.
 */
function textsOf<Name extends string>(value: unknown, names: Name[]): Record<Name, string> | null {
  const entries = names.map((name) => [name, fieldsOf(value)[name]])
  return entries.every(([, text]) => typeof text === 'string') ? Object.fromEntries(entries) : null
}
