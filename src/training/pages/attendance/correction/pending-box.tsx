/*
 * Shows what the queue still holds for sending, with a way to give up one submission or retry them
 * all. The list and its message come from `pending`, but the buttons go through the correction,
 * which reads the records again where the outcome calls for it. A final refusal has its own notice
 * beside the box.
 */
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import type { Athlete } from '../../../store/state.ts'
import type { Pending } from './pending.ts'
import type { Correction } from './session.ts'
import { pendingLine } from './words.ts'

interface PendingBoxProps {
  pending: Pending
  correction: Correction
  team: readonly Athlete[]
}

export function PendingBox({ pending, correction, team }: PendingBoxProps) {
  const ops = pending.ops.value
  const retrying = correction.retrying.value
  // A save and a retry both work on the queue, so either one disables the buttons here.
  const busy = retrying || correction.saving.value
  // The message is part of the box and goes with it when nothing waits.
  if (ops.length === 0) return null
  return (
    <section class="m-card correction-pending" role="alert">
      <b>{`有 ${ops.length} 条考勤提交结果尚未确认，已保存在本机，重试不会重复入账：`}</b>
      {ops.map((op) => (
        <div key={op.id} class="m-row">
          <span class="m-grow">{pendingLine(op, team)}</span>
          <Button look="small ghost" bad disabled={busy} onPress={() => correction.discard(op.id)}>
            放弃
          </Button>
        </div>
      ))}
      {pending.message.value && <p>{pending.message.value}</p>}
      <Button disabled={busy} onPress={correction.retry}>
        {retrying ? '重试中…' : '重试确认'}
      </Button>
    </section>
  )
}

/**
 * It does not depend on the list, so a refusal stays readable even when the refused submission was
 * the last one.
 */
export function Refusal({ pending: { refusal, acknowledgeRefusal } }: Pick<PendingBoxProps, 'pending'>) {
  const acknowledge = (
    <Button look="small ghost" onPress={acknowledgeRefusal}>
      知道了
    </Button>
  )
  return refusal.value ? (
    <Notice tone="bad" action={acknowledge}>
      {refusal.value}
    </Notice>
  ) : null
}
