import type { RefObject } from 'preact'
import { useLayoutEffect, useRef } from 'preact/hooks'
import { useLatest } from '../use-latest.ts'
import { pushLayer } from './open-layers.ts'

/** Gives the element of a sheet or dialog its place in front of the page for as long as it is drawn. */
export function useLayer(onClose: () => void): RefObject<HTMLDivElement | null> {
  const layer = useRef<HTMLDivElement>(null)
  const close = useLatest(onClose)
  useLayoutEffect(() => (layer.current ? pushLayer(layer.current, close) : undefined), [close])
  return layer
}
