import { entryOf } from '../../../../../kit/plain-data.ts'
import { isInjured } from '../../../../team/statuses.ts'
import { halfDayLabel } from '../attendance/sessions.ts'
import type { Team } from '../opening/teams.ts'
import { MARK_KINDS, markedAs, type TeamWork } from '../work/state.ts'
import type { AttendanceInfo, PendingAttendanceOp } from './operations.ts'

/** Two submissions with the same fingerprint are the same attendance. */
export const attFingerprint = (team: Team, work: TeamWork, today: string): string =>
  JSON.stringify([
    team.id,
    work.attDay || today,
    work.attSession,
    ...MARK_KINDS.map((kind) => markedAs(work, kind).sort()),
  ])

/**
 * The marks, and everybody else as on time. Nobody is called present on the teacher's behalf who is injured or on
 * leave, whom the cloud has a record of, or when its `recorded` could not be read.
 */
export function attendanceItems(
  team: Team,
  work: TeamWork,
  day: string,
  recorded: Readonly<Record<string, string>> | undefined,
): Pick<PendingAttendanceOp, 'items' | 'info'> {
  const item = (status: string) => (athleteId: string) => ({ athleteId, status, date: day })
  const marked = MARK_KINDS.flatMap((kind) => markedAs(work, kind).map(item(kind)))
  const others = (recorded ? team.members : [])
    .filter((member) => !work.marks.has(member.member_id) && !isInjured(member) && member.status !== 'leave')
    .map(({ member_id }) => member_id)
  const present = others.filter((id) => !entryOf(recorded, id)).map(item('on_time'))
  return {
    items: [...marked, ...present],
    info: {
      explicit: marked.length,
      present: present.length,
      kept: others.length - present.length,
      noReadback: !recorded,
      day,
      session: work.attSession,
    },
  }
}

const NO_HALF_DAYS =
  '。注意：云端服务尚未升级到支持上午/下午课次，这次记录可能被记成上午，请联系管理员升级后在青禾练伴点名页核对'

export const cloudAttendText = (info: AttendanceInfo | undefined, sessionAck = true): string =>
  `${info ? summaryOf(info) : '已同步青禾练伴'}${sessionAck ? '' : NO_HALF_DAYS}，可在“训练”→“训练考勤”查看`

function summaryOf({ explicit, present, kept, noReadback, session }: AttendanceInfo): string {
  const half = session ? `（${halfDayLabel(session)}）` : ''
  if (noReadback)
    return `异常已同步青禾练伴${half}；未能核对云端当天记录，其余队员没有补记为已到，可在青禾练伴点名页处理`
  if (present + explicit === 0) return '云端当天已有全部队员的记录，无需补记'
  const marked = explicit > 0 ? `、异常 ${explicit} 人` : ''
  const untouched = kept > 0 ? `（另 ${kept} 人云端当天已有记录，未覆盖）` : ''
  return `已同步青禾练伴${half}：已到 ${present} 人${marked}${untouched}`
}
