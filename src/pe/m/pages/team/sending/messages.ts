/*
 * Turns a sheet's work into the two messages that the computer takes, one for attendance and one
 * for results. Both builders only read what they are given, and take the `sid` from the caller.
 * Each returns the payload together with the `meta` that goes along with it at the hand-over.
 */
import type { Outgoing } from '../../../recording/sending/outgoing.ts'
import { PE_TEST_TASK_CLIENT } from '../../../score-entry/test-task/client.tsx'
import { memberById } from '../opening/teams.ts'
import type { Sheet } from '../work/sheet.ts'
import { MARK_KINDS, type Mark, shownList, type TeamWork } from '../work/state.ts'

export type TeamMessage = Pick<Outgoing, 'type' | 'payload' | 'meta'>

type Whose = Pick<Sheet, 'team' | 'task'>

export function attendMessage(
  { team }: Whose,
  { date, sessionId, marks }: TeamWork,
  sid: string,
): TeamMessage {
  // Gathers the marks of one kind, with whatever else the mark holds. A marked member whom the
  // team does not list still goes, with an empty name and `student_uid`.
  const entriesOf = (wanted: Mark['kind']) =>
    [...marks].flatMap(([member_id, { kind, ...leave }]) => {
      const { name = '', student_uid = '' } = memberById(team, member_id) ?? {}
      return kind === wanted ? [{ member_id, name, student_uid, ...leave }] : []
    })
  const total = team.members.length
  // Only exceptions are listed. With 3 marks in a team of 20, `total` is 20 and the mode is
  // `exceptions`; with no marks the lists are left out altogether. An empty session id goes as
  // null.
  return {
    type: 'team_attend',
    payload: {
      teamId: team.id,
      teamName: team.name,
      date,
      session_id: sessionId || null,
      sid,
      total,
      mode: marks.size > 0 ? 'exceptions' : 'all-present',
      ...(marks.size > 0 && Object.fromEntries(MARK_KINDS.map((kind) => [kind, entriesOf(kind)]))),
    },
    meta: { cls: team.name, n: total, label: `考勤 异常${marks.size} 人` },
  }
}

/** The results go as they were typed: the computer converts them. */
export function recordMessage({ team, task }: Whose, work: TeamWork, sid: string): TeamMessage {
  const { event, date, sessionId } = work
  const rows = shownList(work).pending.map(({ member_id, name, rawInput }) => ({ member_id, name, rawInput }))
  const payload = {
    teamId: team.id,
    teamName: team.name,
    event,
    date,
    session_id: sessionId || null,
    sid,
    rows,
  }
  return {
    type: 'team_record',
    payload: PE_TEST_TASK_CLIENT.decorate(task, payload),
    meta: { cls: team.name, n: rows.length, label: `${event} ${rows.length} 人` },
  }
}
