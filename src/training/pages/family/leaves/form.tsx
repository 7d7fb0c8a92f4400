/*
 * Form for a leave request: child, day, full or half day, and reason. It holds the entries but
 * sends nothing itself; `onSubmit` gets a `LeaveWish` and answers whether it was taken. Child and
 * day are kept as the parent's explicit choices and completed on each render, so a changed list or
 * a new day needs no effect to bring the state up to date.
 */
import { useState } from 'preact/hooks'
import { cloudDay, type HalfDay } from '../../../../kit/time/cloud-days.ts'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Chip, ChipRail } from '../../../../kit/ui/controls/chip.tsx'
import { ListRow } from '../../../../kit/ui/layout/list-row.tsx'
import type { BoundChild } from '../../../api/endpoints/parent.ts'
import { SESSION_LABELS } from '../../../catalogue/attendance-schedule.ts'
import { useTraining } from '../../../use-training.ts'
import { Switch } from '../../../widgets/switch.tsx'
import { leaveDay, prettyDate } from './calendar.ts'
import { CalendarSheet } from './calendar-sheet.tsx'
import type { LeaveWish } from './session.ts'
import '../../../../kit/ui/controls/field.css'

interface LeaveFormProps {
  bound: readonly BoundChild[]
  /** A wish is on its way, or the children are not known yet. */
  busy: boolean
  /** True when the cloud has taken it. */
  onSubmit: (wish: LeaveWish) => Promise<boolean>
}

const DURATIONS = [
  { key: 'full', label: '全天' },
  { key: 'half', label: '半天' },
] as const

export function LeaveForm({ bound, busy, onSubmit }: LeaveFormProps) {
  // Undefined until a chip is pressed; `athleteId` below supplies the default.
  const [chosenId, choose] = useState<string>()
  // Stays undefined until a day is picked, so an untouched form follows today instead of freezing
  // the day on which it was opened.
  const [pickedDay, setPickedDay] = useState<string>()
  const [duration, setDuration] = useState<'full' | 'half'>('full')
  // Kept while 全天 is chosen, so switching back to 半天 finds the earlier half again.
  const [half, setHalf] = useState<HalfDay>('morning')
  const [reason, setReason] = useState('')
  const [picking, setPicking] = useState(false)
  const today = cloudDay(useTraining().env.clock.now())
  const date = leaveDay(pickedDay, today)
  // Falls back to the first child when nothing was chosen or the chosen one has left the list.
  // With no children it is undefined, which `askForLeave` refuses in words.
  const athleteId = (bound.find(({ id }) => id === chosenId) ?? bound[0])?.id

  async function submit(): Promise<void> {
    // Passes `pickedDay`, not `date`, so that today is settled at sending: a form drawn at 23:59
    // and sent at 00:01 without a pick asks for the new day. A full day is sent as 'full',
    // whatever `half` holds.
    if (await onSubmit({ athleteId, pickedDay, session: duration === 'full' ? duration : half, reason })) {
      // `reason` is the text that was sent, `now` the text at this moment. If the parent typed on
      // while the wish was under way they differ, and the newer text is kept; after a failure the
      // field is left alone.
      setReason((now) => (now === reason ? '' : now))
    }
  }

  // Closes the sheet as well, since `CalendarSheet` does not do so itself.
  function pick(day: string): void {
    setPickedDay(day)
    setPicking(false)
  }

  return (
    <section class="m-block">
      <h2 class="m-bigtitle">
        发起请假
        <small>提交请假申请，等待教练审批。</small>
      </h2>
      {bound.length > 1 && (
        <ChipRail label="孩子">
          {bound.map(({ id, name }) => (
            <Chip key={id} chosen={id === athleteId} onPress={() => choose(id)}>
              {name}
            </Chip>
          ))}
        </ChipRail>
      )}
      <b>日期</b>
      <div class="m-lanes">
        <ListRow icon="calendar_month" title={prettyDate(date, today)} onPress={() => setPicking(true)} />
      </div>
      <b>时长</b>
      <Switch options={DURATIONS} chosen={duration} onChoose={setDuration} />
      {duration === 'half' && (
        <div class="parent-halves">
          {(['morning', 'afternoon'] as const).map((part) => (
            <Chip key={part} chosen={part === half} onPress={() => setHalf(part)}>
              {SESSION_LABELS[part]}
            </Chip>
          ))}
        </div>
      )}
      <label class="m-block">
        <b>请假原因</b>
        <textarea
          class="m-input"
          placeholder="请简要说明请假原因…"
          value={reason}
          onInput={({ currentTarget }) => setReason(currentTarget.value)}
        />
      </label>
      <Button busy={busy} disabled={busy} onPress={submit}>
        提交申请
      </Button>
      {picking && (
        <CalendarSheet chosen={date} today={today} onPick={pick} onClose={() => setPicking(false)} />
      )}
    </section>
  )
}
