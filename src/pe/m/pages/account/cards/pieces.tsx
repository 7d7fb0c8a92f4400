import type { ComponentChildren } from 'preact'
import { useLayoutEffect, useRef } from 'preact/hooks'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { Notice } from '../../../../../kit/ui/status/notice.tsx'
import type { Message } from '../message.ts'

/** Brings its element into view whenever `cause` is another one, unless there is none. */
export function useReveal<Place extends HTMLElement>(
  cause: unknown,
  block: ScrollLogicalPosition = 'nearest',
) {
  const place = useRef<Place>(null)
  useLayoutEffect(() => {
    if (cause) place.current?.scrollIntoView({ block })
  }, [cause, block])
  return place
}

/** On a small screen the answer to a tap would often stand below the edge. */
export function MessageLine({ id, message }: { id: string; message: Message | undefined }) {
  const place = useReveal<HTMLDivElement>(message)
  return (
    <div id={id} ref={place} hidden={!message}>
      {message && <Notice tone={message.tone}>{message.text}</Notice>}
    </div>
  )
}

interface FormProps {
  id?: string
  onSubmit: () => void
  children: ComponentChildren
}

/** Lets the keyboard's own key send it; nothing typed ever gets into an address. */
export const Form = ({ id, onSubmit, children }: FormProps) => (
  <form
    id={id}
    class="m-block"
    method="post"
    onSubmit={(event) => {
      event.preventDefault()
      onSubmit()
    }}
  >
    {children}
  </form>
)

export const MoreSettings = (props: { id?: string; open?: boolean; children: ComponentChildren }) => (
  <details class="m-fold" id={props.id} open={props.open}>
    <summary>
      更多账号设置
      <Icon name="expand_more" />
    </summary>
    {props.children}
  </details>
)
