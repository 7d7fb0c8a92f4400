/*
 * Carries pupils' leaves over into team attendance. `planLeaveLink` works out the rows that the
 * leaves call for, compares them with the stored ones and returns what to write and delete without
 * touching storage; `applyLeaveLink` then carries this out. Stored rows fall into two kinds: rows
 * of the link, which may be removed, and the others, which only block a write. A plan rests on the
 * attendance passed in, so it goes stale when that changes.
 */
import { listOf, textOf } from '../../../kit/plain-data.ts'
import { dayOf } from '../results.ts'
import { isCancelled } from '../statuses.ts'
import type { TeamAttendanceRow, TeamSessionRow } from '../store/rows.ts'
import {
  type ClassLeaveRecord,
  daysOf,
  isLinkableLeave,
  membersOnLeave,
  nameOn,
  type Rosters,
} from './leaves.ts'

/**
 * Stored rows are recognised by this text. With another value the rows already written would count
 * as manual ones, never removed and blocking new writes.
 */
export const LEAVE_LINK_SOURCE = '班级请假联动'

/** The status of a session whose roll call the teacher has taken. */
const CALLED = '已执行'

export interface LeaveLinkInput extends Partial<Rosters> {
  leaves?: readonly ClassLeaveRecord[]
  sessions?: readonly TeamSessionRow[]
  attendance?: readonly TeamAttendanceRow[]
  nowIso?: string
}

type Counter =
  | 'linkableLeaves'
  | 'linkedMembers'
  | 'writes'
  | 'removes'
  | 'skippedManual'
  | 'ambiguous'
  | 'noClass'
  | 'notInTeam'

export interface LeaveLinkPlan {
  writes: TeamAttendanceRow[]
  /** The `attend_id` of each row to delete. */
  removes: string[]
  stats: Record<Counter, number>
}

const seatOf = (row: TeamAttendanceRow) => JSON.stringify([row.member_id, row.session_id || ''])
/**
 * A manual row without a session stands for the member's whole day, so it blocks the link in every
 * session of that date.
 */
const daySeatOf = (row: TeamAttendanceRow) => JSON.stringify([row.member_id, '', dayOf(row.date)])
const linkOf = (row: TeamAttendanceRow) => `${row.leave_id}${seatOf(row)}`
const isLinkRow = (row: TeamAttendanceRow) => row.source === LEAVE_LINK_SOURCE && Boolean(row.leave_id)

/** What makes team attendance agree with the classes' leaves. The teacher's own rows are never touched. */
export function planLeaveLink(input: LeaveLinkInput, nowIso: string): LeaveLinkPlan {
  const stats = {
    linkableLeaves: 0,
    linkedMembers: 0,
    writes: 0,
    removes: 0,
    skippedManual: 0,
    ambiguous: 0,
    noClass: 0,
    notInTeam: 0,
  }
  const desired = desiredRows(input, input.nowIso || nowIso, stats)
  const rows = listOf(input.attendance).filter((row) => row?.member_id)
  const linked = rows.filter(isLinkRow)
  const manual = new Set(
    rows.filter((row) => !isLinkRow(row)).map((row) => (row.session_id ? seatOf(row) : daySeatOf(row))),
  )
  const called = new Set(
    listOf(input.sessions).flatMap((one) => (one.status === CALLED ? [one.session_id] : [])),
  )

  // A linked row goes only when none of these holds. Sessions already called are left out of
  // `desired`, so without the second test their rows could be deleted; the third keeps a row whose
  // status is no longer the one the link wrote.
  const stays = (row: TeamAttendanceRow) =>
    desired.has(linkOf(row)) || called.has(row.session_id ?? '') || row.status !== 'leave'
  const removes = linked.filter((row) => !stays(row)).map(({ attend_id }) => attend_id)
  // Rows about to be removed free their seat, so another leave over the same session can take it
  // in the same plan.
  const occupied = new Set(linked.filter(stays).map(seatOf))
  const existing = new Set(linked.map(linkOf))

  const writes: TeamAttendanceRow[] = []
  for (const [link, row] of desired) {
    if (existing.has(link)) continue
    if (manual.has(seatOf(row)) || manual.has(daySeatOf(row))) stats.skippedManual++
    else if (!occupied.has(seatOf(row))) {
      writes.push(row)
      // Two leaves over one session give one row: the first takes the seat, and the second is
      // passed over without being counted.
      occupied.add(seatOf(row))
    }
  }
  return { writes, removes, stats: { ...stats, writes: writes.length, removes: removes.length } }
}

function desiredRows(input: LeaveLinkInput, written_at: string, stats: LeaveLinkPlan['stats']) {
  const rosters = {
    students: listOf(input.students),
    classes: listOf(input.classes),
    members: listOf(input.members),
  }
  const planned = listOf(input.sessions).filter(
    (one) => one.session_id && !isCancelled(one) && one.status !== CALLED,
  )
  const desired = new Map<string, TeamAttendanceRow>()
  for (const leave of listOf(input.leaves).filter(isLinkableLeave)) {
    stats.linkableLeaves++
    const days = daysOf(leave)
    if (!days || !nameOn(leave)) continue
    const members = membersOnLeave(leave, rosters)
    if (typeof members === 'string') {
      // `membersOnLeave` gives its reason as the name of a counter, so a new reason needs a
      // counter too.
      stats[members]++
      continue
    }
    stats.linkedMembers += members.length
    // Both ends count, and days compare as text in year-month-day form. A session without a date
    // drops out, because '' sorts before the first day.
    const within = planned.filter(({ date }) => dayOf(date) >= days.first && dayOf(date) <= days.last)
    for (const { member_id, team_id } of members) {
      for (const session of within.filter((one) => one.team_id === team_id)) {
        const row = { ...linkRow(leave, member_id, session), written_at }
        desired.set(linkOf(row), row)
      }
    }
  }
  return desired
}

/**
 * The id is built from leave, member and session, so planning the same link again yields the same
 * key.
 */
const linkRow = (
  leave: ClassLeaveRecord & { leave_id: string },
  member_id: string,
  session: TeamSessionRow,
) => ({
  attend_id: `ll:${leave.leave_id}:${member_id}:${session.session_id}`,
  member_id,
  team_id: session.team_id,
  session_id: session.session_id,
  date: dayOf(session.date),
  status: 'leave',
  note: `${LEAVE_LINK_SOURCE}（${nameOn(leave)}${leave.reason ? ` ${leave.reason}` : ''}）`,
  source: LEAVE_LINK_SOURCE,
  auto: LEAVE_LINK_SOURCE,
  leave_id: leave.leave_id,
  leave_type: textOf(leave.type),
})

interface AttendanceStore {
  putManyIn?(name: 'attendance', rows: TeamAttendanceRow[]): unknown
  deleteIn?(name: 'attendance', key: string): unknown
}

/** After a failure a part may be done: planning and applying again does the rest. */
export async function applyLeaveLink({ writes, removes }: LeaveLinkPlan, store: AttendanceStore) {
  // Writes and deletions start together, in no set order. A link that is still wanted stays out of
  // `removes`.
  await Promise.all([
    writes.length > 0 && store.putManyIn?.('attendance', writes),
    ...removes.map((id) => store.deleteIn?.('attendance', id)),
  ])
  return { writes: writes.length, removes: removes.length }
}
