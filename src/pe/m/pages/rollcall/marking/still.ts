import type { RefObject } from 'preact'
import { useLayoutEffect } from 'preact/hooks'
import { keepStill } from '../../../score-entry/input/still.ts'

/** Notices may come above the list while somebody is being marked. */
export function Still({ list }: { list: RefObject<HTMLElement | null> }) {
  useLayoutEffect(() => (list.current ? keepStill(list.current).stop : undefined), [list])
  return null
}
