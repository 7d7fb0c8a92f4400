import type { ComponentChildren } from 'preact'
import { Icon } from '../icon.tsx'
import type { IconName } from '../icon-names.ts'

export interface ButtonProps {
  children: ComponentChildren
  /** Second line in small type. */
  hint?: string | undefined
  icon?: IconName | undefined
  /** `main` is for the one next step of a page. */
  look?: 'main' | 'ghost' | 'small' | 'small ghost' | undefined
  /** Takes something away for good. */
  bad?: boolean | undefined
  /** Work is under way: shows it, and presses do nothing. */
  busy?: boolean | undefined
  disabled?: boolean | undefined
  id?: string | undefined
  /** Makes it a link to this address. */
  href?: string | undefined
  onPress?: (() => void) | undefined
}

/** An oval to press, as a button or as a link. */
export function Button({
  children,
  hint,
  icon,
  look = 'main',
  bad,
  busy,
  disabled,
  id,
  href,
  onPress,
}: ButtonProps) {
  const face = `m-btn${look === 'main' ? '' : ` ${look}`}${bad ? ' bad' : ''}`
  const inside = (
    <>
      {icon && <Icon name={icon} />}
      {children}
      {hint && <small>{hint}</small>}
    </>
  )
  if (href !== undefined) {
    return (
      <a id={id} class={face} href={href} onClick={onPress}>
        {inside}
      </a>
    )
  }
  return (
    <button
      id={id}
      type="button"
      class={face}
      disabled={disabled}
      aria-busy={busy ? 'true' : undefined}
      onClick={busy ? undefined : onPress}
    >
      {inside}
    </button>
  )
}

/** A small action in words, for the end of a heading or a row. */
export const TextButton = ({ children, onPress }: { children: ComponentChildren; onPress: () => void }) => (
  <button type="button" class="m-link" onClick={onPress}>
    {children}
  </button>
)
