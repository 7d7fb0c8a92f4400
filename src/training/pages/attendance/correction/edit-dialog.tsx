/*
 * Shows the dialog for the athlete whose mark is being corrected. All its state lives in the
 * correction's `edit` signal, so choosing, saving and closing go through the correction and come
 * back as a new drawing. After a failed save the dialog stays open with the error and, if the
 * submission waits on the phone, with wording that says so.
 */
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Chip } from '../../../../kit/ui/controls/chip.tsx'
import { Dialog } from '../../../../kit/ui/layers/dialog.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import type { Athlete } from '../../../store/state.ts'
import type { Correction } from './session.ts'
import { recordLabel, STATUSES, statusLabel } from './words.ts'

interface EditDialogProps {
  correction: Correction
  team: readonly Athlete[]
  /** Team, day and half day. */
  where: string
}

export function EditDialog({ correction, team, where }: EditDialogProps) {
  const edit = correction.edit.value
  // The athlete is looked up in the present team, so the dialog also disappears when the athlete
  // is no longer in it.
  const athlete = team.find(({ id }) => id === edit?.athleteId)
  if (!edit || !athlete) return null
  const saving = correction.saving.value
  // `retained` is the status that already waits on the phone. If `late` waits and `late` is still
  // chosen, the button offers a retry; any other choice is an ordinary save.
  const saveLabel = edit.retained === edit.status ? '重试提交（编号不变）' : '确认保存'

  // Closing comes first because the dialog keeps the record it was opened with. Opening it again
  // after the read takes the new one.
  function readAgain(): void {
    correction.close()
    void correction.load()
  }

  return (
    <Dialog title={edit.record ? '修改签到' : '补签确认'} onClose={correction.close}>
      <p>
        <b>{`${athlete.name} · ${athlete.className || '未分班'}`}</b>
        <br />
        <span class="m-muted">{where}</span>
      </p>
      <p class="m-muted">{`原状态：${recordLabel(edit.record)}。人工确认状态不会伪造现场签到时间。`}</p>
      <div class="correction-statuses">
        {STATUSES.map((status) => (
          <Chip
            key={status}
            chosen={status === edit.status}
            disabled={saving}
            onPress={() => correction.choose(status)}
          >
            {statusLabel(status)}
          </Chip>
        ))}
      </div>
      {edit.error && (
        <Notice
          tone={edit.retained ? 'warn' : 'bad'}
          action={
            <Button look="small ghost" onPress={readAgain}>
              重新读取核对
            </Button>
          }
        >
          {edit.error}
        </Notice>
      )}
      <Button busy={saving} onPress={correction.save}>
        {saving ? '保存中…' : saveLabel}
      </Button>
      <Button look="ghost" disabled={saving} onPress={correction.close}>
        {edit.retained ? '返回（提交已保存在本机）' : '取消'}
      </Button>
    </Dialog>
  )
}
