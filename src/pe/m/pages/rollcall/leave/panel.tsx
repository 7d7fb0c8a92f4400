/*
 * Lets the teacher enter kind, reason and return date for one pupil, starting from the values it
 * was opened with. The kind is state, as the chips must redraw; the two inputs keep their own
 * text, which is read through refs on confirming. Cancelling goes to `session.closePanel` and
 * passes nothing on.
 */
import { useEffect, useRef, useState } from 'preact/hooks'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Chip } from '../../../../../kit/ui/controls/chip.tsx'
import { Dialog } from '../../../../../kit/ui/layers/dialog.tsx'
import type { LeavePanelAt } from '../marking/marking.ts'
import type { RollCallSession } from '../session.ts'

interface PanelProps extends LeavePanelAt {
  session: RollCallSession
}

/** Why a student is away or only watches, and until when. */
export function LeavePanel({ session, pupil, ...at }: PanelProps) {
  const [kind, setKind] = useState(at.kind)
  const reason = useRef<HTMLTextAreaElement>(null)
  const back = useRef<HTMLInputElement>(null)
  // Once, after the first render: without the empty list each change of kind would pull the focus
  // back to the reason.
  useEffect(() => reason.current?.focus(), [])

  // Nothing is checked or closed here; an unfilled field goes on as an empty string, and
  // `confirmLeave` decides what follows.
  const confirm = () => session.confirmLeave(kind, reason.current?.value ?? '', back.current?.value ?? '')

  return (
    <Dialog title={`请假/见习登记：${pupil.name || pupil.key}`} onClose={session.closePanel}>
      <div class="m-row">
        <Chip chosen={kind === '请假'} onPress={() => setKind('请假')}>
          请假
        </Chip>
        <Chip chosen={kind === '见习'} onPress={() => setKind('见习')}>
          见习（到场不参练）
        </Chip>
      </div>
      <textarea
        class="m-input"
        rows={2}
        ref={reason}
        defaultValue={at.reason}
        aria-label="原因"
        placeholder="原因（如：病假/脚踝扭伤；见习也要填）"
        autocomplete="off"
      />
      <label class="rollcall-back">
        <span>预计返校日期（见习可不填）</span>
        <input class="m-input" type="date" ref={back} defaultValue={at.returnDate} />
      </label>
      <div class="m-row rollcall-decide">
        <Button look="ghost" onPress={session.closePanel}>
          取消
        </Button>
        <Button onPress={confirm}>确认登记</Button>
      </div>
    </Dialog>
  )
}
