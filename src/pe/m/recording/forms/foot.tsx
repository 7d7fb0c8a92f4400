import './forms.css'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import { CHANGED_ELSEWHERE } from '../drafted-state.ts'
import type { Message } from '../messages.ts'
import type { PageLife } from '../page-life.ts'
import type { SentForm } from './sent-form.ts'

interface SaidProps {
  life: Pick<PageLife, 'ended'>
  message: Message | undefined
  /** Why the draft could not be kept, and the page's words for it. */
  trouble: string
  unsaved: string
}

/** What the page has to say, right above its button. A draft that is not kept goes before all else. */
export function Said({ life, message, trouble, unsaved }: SaidProps) {
  const alarm = life.ended.value || (trouble && (trouble === CHANGED_ELSEWHERE ? trouble : unsaved))
  return (
    <div class="form-said" aria-live="polite">
      {alarm && <Notice tone="bad">{alarm}</Notice>}
      {message && <Notice tone={message.tone}>{message.text}</Notice>}
    </div>
  )
}

interface ClasslessDraftProps {
  form: Pick<SentForm<object>, 'leftClassless'>
  /** The same page, without a class. */
  href: string
}

/** The way to what was typed before there were classes to choose from. */
export const ClasslessDraft = ({ form, href }: ClasslessDraftProps) =>
  form.leftClassless.value ? (
    <Notice
      action={
        <Button look="small" href={href}>
          打开草稿
        </Button>
      }
    >
      没选班级时留下的草稿还没提交。
    </Notice>
  ) : null

interface NextStepProps {
  form: Pick<SentForm<object>, 'phase' | 'checkReceipt' | 'editAgain'>
  label: string
  disabled?: boolean | undefined
  onSend(): void
}

/** The send button, which gives its place to the question for the receipt once the form has gone. */
export function NextStep({ form, label, disabled, onSend }: NextStepProps) {
  const phase = form.phase.value
  if (phase === 'committed') return null
  if (phase === 'editing' || phase === 'sending') {
    return (
      <Button id="sub" busy={phase === 'sending'} disabled={disabled} onPress={onSend}>
        {label}
      </Button>
    )
  }
  const failed = phase === 'failed'
  return (
    <>
      <Button look="ghost" hint={failed ? undefined : '已提交，等待核对'} onPress={form.checkReceipt}>
        查询电脑回执
      </Button>
      {failed && <Button onPress={form.editAgain}>核对后重新编辑</Button>}
    </>
  )
}
