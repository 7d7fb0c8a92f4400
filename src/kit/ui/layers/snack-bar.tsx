import { createPortal } from 'preact'
import { useEffect } from 'preact/hooks'
import { useLatest } from '../use-latest.ts'

export interface SnackBarProps {
  /** What was just done. */
  text: string
  /** The button; it takes back what was done unless it says something else. */
  label?: string | undefined
  /** Milliseconds until it leaves by itself. */
  stay?: number | undefined
  onPress: () => void
  /** It has been there long enough. */
  onLeave: () => void
}

/** A bar at the foot of the screen that can undo what was just done. There as long as it is drawn. */
export function SnackBar({ text, label = '撤销', stay = 5000, onPress, onLeave }: SnackBarProps) {
  const leave = useLatest(onLeave)
  // Another text is another message, with time of its own.
  useEffect(() => {
    const timer = setTimeout(leave, stay)
    return () => clearTimeout(timer)
  }, [text, stay, leave])

  return createPortal(
    <div id="pe-snack" role="status">
      <span>{text}</span>
      <button type="button" onClick={onPress}>
        {label}
      </button>
    </div>,
    document.body,
  )
}
