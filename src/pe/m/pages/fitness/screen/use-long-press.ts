import type { RefObject } from 'preact'
import { useEffect, useRef } from 'preact/hooks'
import { useLatest } from '../../../../../kit/ui/use-latest.ts'
import type { MHub } from '../../../hub/mhub-api.ts'

/** The reference for a button that does something else when it is held. */
export function useLongPress(
  hub: Pick<MHub, 'press'>,
  onHold: () => void,
): RefObject<HTMLButtonElement | null> {
  const button = useRef<HTMLButtonElement>(null)
  const hold = useLatest(onHold)
  useEffect(() => (button.current ? hub.press(button.current, () => hold()).cancel : undefined), [hub, hold])
  return button
}
