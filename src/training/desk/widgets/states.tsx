/*
 * Draws what a card shows when it has no content to show: an empty state, a waiting line or a
 * failure with a retry. `WhenRead` chooses between them for a `DeskRead` and calls its children
 * once there is a value.
 */
import type { ComponentChildren } from 'preact'
import { Icon } from '../../../kit/ui/icon.tsx'
import type { DeskRead } from '../use-reads.ts'
import { type DeskAction, DeskButton } from './button.tsx'

export const EmptyState = ({ title, text, action }: { title: string; text: string; action?: DeskAction }) => (
  <div class="desk-empty">
    <Icon name="query_stats" />
    <b>{title}</b>
    <p>{text}</p>
    {action && <DeskButton kind="ghost" {...action} />}
  </div>
)

/** A line in the place of a card's content. */
export const Standby = ({ children }: { children: string }) => (
  <p class="desk-empty" role="status">
    {children}
  </p>
)

/** Draws nothing without a text. */
export function Failure({ text, onRetry }: { text: string; onRetry?: () => unknown }) {
  if (!text) return null
  return (
    <div class="m-strip bad" role="alert">
      <p>{text}</p>
      {onRetry && <DeskButton label="重试" onClick={onRetry} />}
    </div>
  )
}

interface WhenReadProps<T> {
  read: DeskRead<T>
  waiting: string
  children: (value: T) => ComponentChildren
}

/** A failure stays inside its own card. */
export function WhenRead<T>({ read, waiting, children }: WhenReadProps<T>) {
  // The error is asked first, since a failed read has no value either and would otherwise look
  // like one still waiting.
  if (read.error) return <Failure text={read.error} onRetry={read.reload} />
  // Compares with undefined, so an empty list or a zero counts as read and reaches the children.
  return read.value === undefined ? <Standby>{waiting}</Standby> : children(read.value)
}
