/*
 * Changes the marks of a team's members by tap, by menu and by the leave form. A leave takes two
 * steps: leaveOf first holds the member, then confirmLeave writes the mark and empties it. While
 * it holds somebody, mayMark turns further taps and menus away.
 */
import type { Desk } from '../desk.ts'
import { type Member, memberById, memberName } from '../opening/teams.ts'
import { type Leave, type Mark, withMark } from '../work/state.ts'

const STATUS_CHOICES = [
  { k: 'late', label: '标迟到', hint: '橙格，提交时计迟到' },
  { k: 'leave', label: '请假登记', hint: '填原因和预计返校日期' },
  { k: 'clear', label: '清除标记', hint: '回到默认的全勤状态' },
]

/** Everybody is present until marked. */
export function createMarking({ hub, sheet, work, leaveOf, ready, editMarks, showBlocked }: Desk) {
  const isListed = ({ member_id }: Member) => memberById(sheet.peek().team, member_id) !== undefined
  const mayMark = (member: Member) => ready() && !leaveOf.peek() && isListed(member)
  const mark = (member: Member, next: Mark | undefined) =>
    editMarks((now) => withMark(now, member.member_id, next))
  const closeLeave = () => {
    leaveOf.value = undefined
  }

  return {
    /** The first tap says absent, the second asks for the leave. */
    toggleAttend(member: Member) {
      if (!mayMark(member)) return
      const kind = work.peek().marks.get(member.member_id)?.kind
      if (kind === 'absent' || kind === 'leave') leaveOf.value = member
      else mark(member, { kind: 'absent' })
    },

    async statusMenu(member: Member) {
      if (!mayMark(member)) return
      const choice = await hub.sheet(memberName(member), STATUS_CHOICES)
      // Asked again because readiness, the list or an open leave may have changed while the menu
      // was awaited.
      if (!mayMark(member)) return
      if (choice === 'late') mark(member, { kind: 'late' })
      if (choice === 'leave') leaveOf.value = member
      if (choice === 'clear') mark(member, undefined)
    },

    confirmLeave({ reason, return_date }: Leave) {
      const member = leaveOf.peek()
      if (!member || !ready()) return
      // mayMark would refuse here, as leaveOf is still set. For a member gone from the team the
      // form stays open.
      if (!isListed(member)) return showBlocked('队员已变化，请取消编辑并核对名单')
      // A reason of blanks alone is stored as 请假.
      mark(member, { kind: 'leave', reason: reason.trim() || '请假', return_date })
      closeLeave()
    },
    closeLeave,
  }
}
