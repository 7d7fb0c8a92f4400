import type { TourStep } from './definition.ts'

const LEAST_MS = 1200
const CHARACTER_MS = 45
const MOST_MS = 8000
/** Less is not worth a countdown. */
const NOTICEABLE_MS = 1400

/** How many seconds the way on stays closed, so that the step can be read; 0 when it is open at once. */
export function readingSeconds({ d, before = '', action = '', result = '' }: TourStep): number {
  const { length } = d + before + action + result
  const time = Math.min(MOST_MS, LEAST_MS + CHARACTER_MS * length)
  return time > NOTICEABLE_MS ? Math.ceil(time / 1000) : 0
}
