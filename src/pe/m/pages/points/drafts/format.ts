import { fieldsOf, isMap, listOf, mapsIn, parseJson, textOf } from '../../../../../kit/plain-data.ts'
import type { PointsBatch } from '../../../../points/message.ts'
import type { SubmissionBinding } from '../../../hub/records.ts'
import type { FollowedPoints, UndonePoints } from '../../../recording/sending/points-undo.ts'

interface Op {
  /** Missing in ops of earlier versions. */
  pending_id?: string
  rule_id: string
  rule_name: string
  delta: number
  at?: string
  date: string
}

export interface PersonalOp extends Op {
  scope?: undefined
  student_uid: string
  name: string
  /** Earlier versions folded several taps into one op. */
  n?: number
}

export interface CollectiveOp extends Op {
  scope: 'class_collective'
  group_id: string
  member_uids: string[]
  group_name: string
}

/** One tap on a student or a group. */
export type PointsPendingOp = PersonalOp | CollectiveOp

/** What the undo button takes back. Once its op is claimed it knows the batch as well. */
export interface PointsLastStep {
  kind: 'single' | 'group'
  pending_id?: string
  op?: PointsPendingOp
  qid?: string
  sid?: string
  payload?: PointsBatch
  /** All that earlier versions noted of a step. */
  entries?: { student_uid: string; rule_id: string }[]
}

/** The one op that is on its way into the outbox. The hub reads it as proof of an earlier pairing. */
export interface PointsJournal {
  version: number
  qid: string
  at: string
  binding: SubmissionBinding
  ready: PointsPendingOp[]
  payload: PointsBatch
}

export interface PointsDisplayOp extends FollowedPoints {
  op: PointsPendingOp
  date: string
  /** When it was claimed; a group's op itself carries the day that it is booked under. */
  at?: string
}

export interface PointsUndoIntent extends UndonePoints {
  opId: string
  display?: { target: string; collective: boolean; rule: string; delta: number }
  /** The teacher has read why it cannot be carried out. */
  dismissed?: true
}

export interface PointsDraft {
  pending: PointsPendingOp[]
  last: PointsLastStep | null
  date: string
  dateSelectedOn: string
  ruleId: string
  ids: string[]
  sentIds: string[]
  undoIntents: PointsUndoIntent[]
  displayOps: PointsDisplayOp[]
  revision: number
  journal?: PointsJournal | undefined
}

export const DRAFT_KIND = 'points'

export const NO_DRAFT: PointsDraft = {
  pending: [],
  last: null,
  date: '',
  dateSelectedOn: '',
  ruleId: '',
  ids: [],
  sentIds: [],
  undoIntents: [],
  displayOps: [],
  revision: 0,
}

export const classDraftId = (classKey: string): string => `points:${classKey || 'all'}`

/** What the ids of all lesson drafts of a class begin with. */
export const lessonDraftPrefix = (classKey: string): string => `${classDraftId(classKey)}:lesson:`

/** A stored draft, also one of an earlier version. Fails for a text that is none: it may be somebody's work. */
export function readDraft(text: string): PointsDraft {
  const stored = parseJson(text)
  if (!isMap(stored)) throw new Error('积分草稿格式无法核对，原件仍保留')
  const records = <T>(member: string) => mapsIn(stored[member]) as T[]
  const date = textOf(stored['date'])
  const sentIds = listOf(stored['sentIds']).map(textOf)
  const journal = isMap(stored['journal']) ? (stored['journal'] as unknown as PointsJournal) : undefined
  const claimed = new Set([...sentIds, ...listOf(journal?.ready).map(pendingIdentity)])
  const isOpen = (op: PointsPendingOp) => !claimed.has(pendingIdentity(op))
  return {
    pending: records<PointsPendingOp>('pending')
      .filter(isOpen)
      .map((op) => (op.date ? op : { ...op, date }))
      .filter(isOpen),
    last: isMap(stored['last']) ? (stored['last'] as unknown as PointsLastStep) : null,
    date,
    dateSelectedOn: textOf(stored['dateSelectedOn']),
    ruleId: textOf(stored['ruleId']),
    ids: listOf(stored['ids']).map(textOf),
    sentIds,
    undoIntents: records('undoIntents'),
    displayOps: withDisplayOp(records<PointsDisplayOp>('displayOps').filter(hasOp), journal),
    revision: Number(stored['revision']) || 0,
    journal,
  }
}

export function pendingIdentity(op: PointsPendingOp): string {
  return op.pending_id || `legacy:${JSON.stringify(op)}`
}

export function tapsOf(op: PointsPendingOp): number {
  return op.scope ? 1 : Number(op.n) || 1
}

/** The list with the journal's op in it, once. */
export function withDisplayOp(
  shown: PointsDisplayOp[],
  journal: PointsJournal | undefined,
): PointsDisplayOp[] {
  const [op] = listOf(journal?.ready)
  if (!op?.pending_id || !journal?.payload?.sid) return shown
  if (shown.some((entry) => entry.op.pending_id === op.pending_id)) return shown
  const { qid, payload, binding, at } = journal
  return [...shown, { op, qid, sid: payload.sid, date: payload.date, binding, at }]
}

const hasOp = (entry: unknown) => isMap(fieldsOf(entry)['op'])
