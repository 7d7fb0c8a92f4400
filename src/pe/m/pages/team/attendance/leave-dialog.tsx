/*
 * Shows a dialog for the member held in leaveOf, and nothing while it is empty. The form starts
 * from the member's present leave mark, if there is one, and confirming hands both fields to
 * confirmLeave, which stores the mark and clears leaveOf.
 */
import { useEffect, useRef } from 'preact/hooks'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Dialog } from '../../../../../kit/ui/layers/dialog.tsx'
import { type Member, memberName } from '../opening/teams.ts'
import type { TeamSession } from '../session.ts'

/** Why a member is away, and until when. */
export function LeaveDialog({ session }: { session: TeamSession }) {
  const member = session.leaveOf.value
  // The key remounts the form when the member changes; its inputs are uncontrolled and would
  // otherwise keep the former member's text.
  return member ? <LeaveForm key={member.member_id} session={session} member={member} /> : null
}

/**
 * A number that ends in a digit gets 号 in the title: 12 becomes 12号.
 */
function LeaveForm({ session, member }: { session: TeamSession; member: Member }) {
  const { confirmLeave, closeLeave } = session.marking
  const reason = useRef<HTMLInputElement>(null)
  const back = useRef<HTMLInputElement>(null)
  useEffect(() => reason.current?.focus(), [])

  // Read with peek, since the inputs take their defaults at mount and a later change of the marks
  // needs no redraw.
  const mark = session.work.peek().marks.get(member.member_id)
  const leave = mark?.kind === 'leave' ? mark : undefined
  // The cloud's members have their class in the number's place.
  const number = member.student_number && ` · ${member.student_number.replace(/\d$/, '$&号')}`
  const confirm = () =>
    confirmLeave({ reason: reason.current?.value ?? '', return_date: back.current?.value ?? '' })
  return (
    <Dialog title={`请假登记：${memberName(member)}${number}`} onClose={closeLeave}>
      <input
        class="m-input team-reason"
        ref={reason}
        defaultValue={leave?.reason ?? ''}
        aria-label="原因"
        placeholder="原因（如：病假 / 伤病 / 家中有事）"
        autocomplete="off"
      />
      <label class="team-field">
        <span>预计返校日期</span>
        <input class="m-input" type="date" ref={back} defaultValue={leave?.return_date ?? ''} />
      </label>
      <div class="m-row team-actions">
        <Button look="ghost" onPress={closeLeave}>
          取消编辑
        </Button>
        <Button onPress={confirm}>确认请假</Button>
      </div>
    </Dialog>
  )
}
