import type { Size } from '../../../../kit/box.ts'
import type { KeyStore } from '../../../../kit/env/env.ts'
import { clamp } from '../../../../kit/numbers.ts'
import type { Spot } from './placement.ts'

/** How the teacher likes the floating lap button, on every timing page. */
export interface FabSettings {
  /** Where it was dragged to. */
  spot: Spot | undefined
  size: number
  opacity: number
}

const KEY = 'mingtai.pe-sw-fab.v1'
export const FIRST_OPACITY = 0.72

export function readFabSettings(store: KeyStore, view: Size): FabSettings {
  const kept = readKept(store)
  const [left, top, size, opacity] = [kept['x'], kept['_top'], kept['size'], kept['op']].map((value) =>
    typeof value === 'number' && Number.isFinite(value) ? value : undefined,
  )
  return {
    spot: left !== undefined && top !== undefined ? { left, top } : undefined,
    size: size ?? Math.round(Math.min(view.width, view.height) * 0.4),
    opacity: clamp(opacity ?? FIRST_OPACITY, 0.3, 1),
  }
}

export function keepFabSettings(store: KeyStore, { spot, size, opacity }: FabSettings): void {
  const kept = { x: spot?.left ?? null, _top: spot?.top ?? null, y: null, size, op: opacity }
  try {
    store.set(KEY, JSON.stringify(kept))
  } catch {
    // The button works all the same, and stands where it stands until the page is left.
  }
}

function readKept(store: KeyStore): Record<string, unknown> {
  try {
    const kept: unknown = JSON.parse(store.get(KEY) ?? '{}')
    return typeof kept === 'object' && kept ? (kept as Record<string, unknown>) : {}
  } catch {
    return {}
  }
}
