import type { ReadonlySignal } from '@preact/signals'
import { TextButton } from '../../../kit/ui/controls/button.tsx'
import { Notice } from '../../../kit/ui/status/notice.tsx'
import type { Message } from '../recording/messages.ts'
import './said.css'

interface Props {
  /** What was just done or refused, and goes by itself. */
  message: ReadonlySignal<Message | undefined>
  /** What holds until the teacher does something about it. */
  notice?: ReadonlySignal<Message | undefined> | undefined
}

/**
 * What a score page says. A passing word takes the place of the title, where it moves no key and covers neither
 * class nor item. What stays, or has a button, stands where this is drawn: put it right above the student.
 */
export function Said({ message, notice }: Props) {
  const said = message.value
  const standing = notice?.value
  return (
    <>
      <div class={said?.action ? undefined : 'score-said'} id={said?.tone === 'ok' ? 'okbar' : 'badbar'}>
        {said && <Strip {...said} />}
      </div>
      {standing && <Strip {...standing} />}
    </>
  )
}

const Strip = ({ tone, text, action }: Message) => (
  <Notice tone={tone} action={action && <TextButton onPress={action.press}>{action.label}</TextButton>}>
    {text}
  </Notice>
)
