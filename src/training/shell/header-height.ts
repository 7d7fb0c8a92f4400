import type { RefObject } from 'preact'
import { useLayoutEffect, useRef } from 'preact/hooks'

const HEIGHT = '--training-header-height'

/** Tells the styles how high the element is that stays on top, so that what a page pins stands below it. */
export function useHeaderHeight(): RefObject<HTMLElement | null> {
  const header = useRef<HTMLElement>(null)
  useLayoutEffect(() => {
    const element = header.current
    if (!element) return undefined
    // An observer reports once when it begins, before the first frame is painted.
    const watch = new ResizeObserver(() =>
      document.body.style.setProperty(HEIGHT, `${element.offsetHeight}px`),
    )
    watch.observe(element)
    return () => {
      watch.disconnect()
      document.body.style.removeProperty(HEIGHT)
    }
  }, [])
  return header
}
