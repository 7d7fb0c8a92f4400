import { useEffect, useRef } from 'preact/hooks'

export interface Presses {
  onPress?: (() => void) | undefined
  onLongPress: () => void
  /** What lies around the element hears nothing of its presses. */
  exclusive?: boolean
}

const LONG_MS = 500

/** Handlers to spread over an element. A long press is no tap as well, and a finger that scrolls is neither. */
export function useLongPress(presses: Presses) {
  const latest = useRef(presses)
  latest.current = presses
  const timer = useRef<ReturnType<typeof setTimeout> | undefined>(undefined)
  const wasLong = useRef(false)
  const release = () => clearTimeout(timer.current)
  useEffect(() => release, [])

  return {
    onPointerDown(event: PointerEvent) {
      if (presses.exclusive) event.stopPropagation()
      release()
      wasLong.current = false
      timer.current = setTimeout(() => {
        wasLong.current = true
        latest.current.onLongPress()
      }, LONG_MS)
    },
    onPointerUp: release,
    onPointerCancel: release,
    onPointerLeave: release,
    onTouchEnd(event: TouchEvent) {
      // Where the system's own long press takes longer, the lift would tap the question that has just opened.
      if (wasLong.current && event.cancelable) event.preventDefault()
    },
    onContextMenu: (event: Event) => event.preventDefault(),
    onClick(event: MouseEvent) {
      if (presses.exclusive) event.stopPropagation()
      // A key's click has no press before it that could have been long.
      if (!wasLong.current || event.detail === 0) presses.onPress?.()
    },
  }
}
