import type { ComponentChildren } from 'preact'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import type { Message } from '../../recording/messages.ts'

/** For `ref`: what answers a press stands under its button, which may be the last thing on the screen. */
export function bringIntoView(element: Element | null): void {
  element?.scrollIntoView({ block: 'nearest' })
}

export function Status({
  message,
  children,
}: {
  message: Message | undefined
  children?: ComponentChildren
}) {
  if (!message) return null
  return (
    <div key={message.text} ref={bringIntoView}>
      <Notice tone={message.tone} action={children}>
        {message.text}
      </Notice>
    </div>
  )
}
