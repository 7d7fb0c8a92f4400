import type { Object3D } from 'three'
import type { MotionOptions, Shown } from '../shown.ts'
import type { ModelName, Three } from '../supplies.ts'

/** The part of the world that must be in view, in scene units. */
export interface Framing {
  width: number
  height: number
}

/** What one kind of scene draws. */
export interface Content {
  readonly root: Object3D
  /** Without one, the content's own extent. */
  readonly framing?: Framing
  /** Before each frame. `entrance` runs from 0 to 1, and is 1 at rest. */
  arrange?(shown: Shown, entrance: number): void
}

export interface Makings {
  readonly three: Three
  readonly options: MotionOptions
  /** The shared model: draw a `copyOf` it. */
  model(name: ModelName): Promise<Object3D>
}

/** What is still to go of an entrance that slows down towards its end. */
export const stillToGo = (entrance: number) => (1 - entrance) ** 3

/** Up to 1 in the middle of an entrance, and down again. */
export const hop = (entrance: number) => Math.sin(entrance * Math.PI)
