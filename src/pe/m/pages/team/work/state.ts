import type { HalfDay } from '../../../../../kit/time/cloud-days.ts'
import type { Outgoing } from '../../../recording/sending/outgoing.ts'

export type Tab = 'attend' | 'record'

export interface Leave {
  reason: string
  return_date: string
}

/** Who has no mark is present. */
export type Mark = { kind: 'absent' | 'late' } | ({ kind: 'leave' } & Leave)

export const MARK_KINDS = ['absent', 'late', 'leave'] as const

/** The training application reads stored rows, and refuses any further member. */
export interface TeamPendingRow {
  member_id: string
  name: string
  rawInput: string
  /** When the row was first added; a correction keeps it. */
  at: number
}

/** An attendance that the computer was sent. */
export interface SentCall {
  date: string
  sessionId: string
  marks: ReadonlyMap<string, Mark>
  /** A later list has started from it. */
  carried: boolean
}

/** One event's results that are not sent yet, and its editor. */
export interface EventList {
  pending: readonly TeamPendingRow[]
  selectedMemberId: string
  rawValue: string
  fromStopwatch: boolean
  /** The row that is being corrected; -1 for none. */
  editingIndex: number
}

export interface TeamWork {
  date: string
  /** Empty: the records belong to the day. */
  sessionId: string
  attSession: HalfDay | ''
  event: string
  /** From now on a stopwatch time does not change the event. */
  eventChosen: boolean
  tab: Tab
  marks: ReadonlyMap<string, Mark>
  /** Every event has its own list: whatever changes the event, no row goes with it. */
  lists: ReadonlyMap<string, EventList>
  /** The cloud's day on which the first mark was made. */
  attDay: string
  /** The cloud operations to send again while their content, `fp`, is unchanged. */
  attRetry: { opId: string; fp: string } | null
  cloudRetry: { sid: string; fp: string } | null
  /** The marks or the shown list on their way to the outbox, under the number that they keep. */
  outgoing?: Outgoing | undefined
  /** The last ones, one a day and session. They are no work. The cloud needs none: it keeps whom it has a record of. */
  sentCalls: readonly SentCall[]
}

export const NO_INPUT = { selectedMemberId: '', rawValue: '', fromStopwatch: false, editingIndex: -1 }

const EMPTY_LIST: EventList = { pending: [], ...NO_INPUT }

export const freshWork = (date: string): TeamWork => ({
  date,
  sessionId: '',
  attSession: '',
  event: '100m',
  eventChosen: false,
  tab: 'attend',
  marks: new Map(),
  lists: new Map(),
  attDay: '',
  attRetry: null,
  cloudRetry: null,
  sentCalls: [],
})

export const shownList = ({ lists, event }: TeamWork): EventList => lists.get(event) ?? EMPTY_LIST

export const withList = (work: TeamWork, change: Partial<EventList>): TeamWork => ({
  ...work,
  lists: new Map(work.lists).set(work.event, { ...shownList(work), ...change }),
})

export function withMark(work: TeamWork, memberId: string, mark: Mark | undefined): TeamWork {
  const marks = new Map(work.marks)
  marks.delete(memberId)
  return { ...work, marks: mark ? marks.set(memberId, mark) : marks }
}

export const markedAs = ({ marks }: Pick<TeamWork, 'marks'>, kind: Mark['kind']): string[] =>
  [...marks].flatMap(([id, mark]) => (mark.kind === kind ? [id] : []))

export const hasUnappliedScore = ({ selectedMemberId, editingIndex, rawValue }: EventList): boolean =>
  selectedMemberId !== '' || editingIndex >= 0 || rawValue.trim() !== ''

const hasResults = ({ pending, rawValue }: EventList) => pending.length > 0 || rawValue.trim() !== ''

/** The events with results that wait to be sent, or with an entry that was begun. */
export const eventsWithInput = ({ lists }: TeamWork): string[] =>
  [...lists].flatMap(([event, list]) => (hasResults(list) || hasUnappliedScore(list) ? [event] : []))

/** Whether anything was entered that belongs to this team, day and session. */
export const hasInput = (work: TeamWork): boolean => work.marks.size > 0 || eventsWithInput(work).length > 0

/** The events that hold input although they are not offered any more. */
export const withdrawnEvents = (work: TeamWork, offered: readonly string[]): string[] =>
  eventsWithInput(work).filter((event) => !offered.includes(event))

/** Whether anything waits here. `cloudRetry` alone does not: it is kept for results that are entered again. */
export const hasWork = ({ marks, lists, attRetry }: TeamWork): boolean =>
  marks.size > 0 || [...lists.values()].some(hasResults) || attRetry !== null

/** The work without what its shown tab has sent. The lists of other events stay. */
export function afterSending(work: TeamWork): TeamWork {
  const settled = { ...work, attRetry: null, cloudRetry: null, outgoing: undefined }
  return work.tab === 'attend' ? { ...settled, marks: new Map(), attDay: '' } : withList(settled, EMPTY_LIST)
}
