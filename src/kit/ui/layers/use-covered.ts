import { useLayoutEffect, useState } from 'preact/hooks'
import { hasOpenLayer } from './open-layers.ts'

/** Whether a sheet, dialog or mask lies over the page. `look` is asked when the body's children change. */
export function useCovered(look: () => boolean = hasOpenLayer): boolean {
  const [covered, setCovered] = useState(false)
  useLayoutEffect(() => {
    const lookAgain = () => setCovered(look())
    const observer = new MutationObserver(lookAgain)
    observer.observe(document.body, { childList: true })
    lookAgain()
    return () => observer.disconnect()
  }, [look])
  return covered
}
