import type { ComponentChildren } from 'preact'

export interface NoticeProps {
  /** `ok` it is done, `warn` look at it, `bad` it failed; nothing: good to know. */
  tone?: 'ok' | 'warn' | 'bad' | undefined
  children: ComponentChildren
  /** A small button at the end. */
  action?: ComponentChildren
}

/** What was kept and what to do next, in the flow of the page; read out when it appears. */
export const Notice = ({ tone, children, action }: NoticeProps) => (
  <div class={tone ? `m-strip ${tone}` : 'm-strip'} role={tone === 'bad' ? 'alert' : 'status'}>
    <span>{children}</span>
    {action}
  </div>
)

/** Says that something is on its way. */
export const Wait = ({ children }: { children: string }) => (
  <p class="m-wait" role="status">
    {children}
  </p>
)
