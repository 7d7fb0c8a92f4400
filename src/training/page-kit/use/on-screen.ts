/*
 * Joins two separate states: this page's own show and hide, and the `pagehide` and `pageshow`
 * events of the environment's page. Kept apart, the end of one cannot cancel the other.
 */
import { useLayoutEffect, useState } from 'preact/hooks'
import { useLaterShow, usePageHide } from '../../runtime/page/life.ts'
import { useTraining } from '../../use-training.ts'

/** False while another page or another app covers this one. */
export function useOnScreen(): boolean {
  const { page } = useTraining().env
  const [shown, setShown] = useState(page.visible)
  const [left, setLeft] = useState(false)
  useLaterShow(() => setShown(true))
  usePageHide(() => setShown(false))
  useLayoutEffect(() => page.on('pagehide', () => setLeft(true)), [page])
  useLayoutEffect(() => page.on('pageshow', () => setLeft(false)), [page])
  return shown && !left
}
