/*
 * Shows on the page that a step has succeeded, by a short movement of an element and, for some
 * signs, a badge that removes itself. The published methods only choose the slot, kind and text;
 * `badge` places and times the label, and movement goes through `move`, which does nothing without
 * an element or under reduced motion. Badges thus still appear under reduced motion, but stand
 * still.
 */
import './page-feedback.css'
import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { reducedMotion } from '../../../../kit/env/reduced-motion.ts'
import { publish } from '../../../../kit/publish.ts'
import { type MotionSlot, play } from './motion.ts'

type Target = Element | null | undefined
type BadgeKind = 'check' | 'archive' | 'confirm' | 'result'

const SHOWN_MS = 1150
const SHOWN_STILL_MS = 900
/**
 * Slightly longer than the 180 ms of `badge-out`, so the fade ends before the label is removed: at
 * 1150 + 190 = 1340 ms in all.
 */
const LEAVING_MS = 190

const { clock } = browserEnv()
const isReduced = () => reducedMotion().matches

function move(element: Target, slot: MotionSlot): void {
  if (element && !isReduced()) play(element, slot)
}

function badge(element: Target, kind: BadgeKind, text: string, slot: MotionSlot): void {
  if (!element) return
  // A repeated sign replaces its predecessor of the same kind, while badges of other kinds stay.
  // `:scope >` spares badges that belong to nested elements.
  element.querySelector(`:scope > .m-feedback-badge[data-kind="${kind}"]`)?.remove()
  const label = document.createElement('span')
  label.className = 'm-feedback-badge'
  label.dataset['kind'] = kind
  label.setAttribute('aria-hidden', 'true')
  label.textContent = text
  // No class: a page that draws the element anew would take it away with the others.
  element.setAttribute('data-feedback', '')
  element.append(label)
  move(label, 'badge')
  clock.after(isReduced() ? SHOWN_STILL_MS : SHOWN_MS, () => {
    // A label that was replaced or redrawn away meanwhile has nothing left to fade.
    if (!label.isConnected) return
    move(label, 'badge-out')
    if (isReduced()) label.remove()
    else clock.after(LEAVING_MS, () => label.remove())
  })
  move(element, slot)
}

/** Short signs that a step has succeeded. They change neither data nor what a button does. */
export const PEPageFeedback = publish('PEPageFeedback', {
  isReduced,
  switchCard: (element: Target) => move(element, 'switch'),
  depth: (element: Target) => move(element, 'depth'),
  floatUp: (element: Target) => move(element, 'float'),
  shutter: (element: Target) => move(element, 'shutter'),
  check: (element: Target, text = '✓ 已保存') => badge(element, 'check', text, 'depth'),
  archive: (element: Target) => badge(element, 'archive', '归档 ✓', 'float'),
  confirm: (element: Target) => badge(element, 'confirm', '已确认 ✓', 'depth'),
  result: (element: Target) => badge(element, 'result', '已收到 ✓', 'float'),
})
