import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { publish, published } from '../../../../kit/publish.ts'
import { showFeedback } from './feedback.ts'
import { type MotionHandle, mountScene } from './mount.ts'
import type { MotionOptions } from './shown.ts'
import { createSupplies } from './supplies.ts'
import './motion.css'

export interface Motion {
  /** The page's first scene fetches the 3-D library. Throws only without an element. */
  mount(element: HTMLElement | null | undefined, options?: MotionOptions): MotionHandle
  /** A bubble with the points just given, at the element's top right. Fetches nothing. */
  feedback(element: Element | null | undefined, delta: number, undo?: boolean): void
  readonly version: string
}

const env = browserEnv()
const supplies = createSupplies(env)

/** Scenes that only show what a page hands them: every page works the same without them. */
export const PE_MOTION =
  published<Motion>('PE_MOTION') ??
  publish<Motion>('PE_MOTION', {
    mount: (element, options = {}) => mountScene(env, supplies, element, options),
    feedback(element, delta, undo = false) {
      if (element) showFeedback(env.clock, element, delta, undo)
    },
    version: '1.0.0',
  })
