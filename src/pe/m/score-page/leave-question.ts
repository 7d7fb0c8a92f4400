import type { StopwatchState } from '../timing/stopwatch/record.ts'

/**
 * Whether the way back has to ask before it leaves the round on the screen: `bound` of its laps have their runners, and
 * nobody has handed them in. While the clock runs, the page is found again by itself. Give the answer to `guardReturn`
 * beside that for typed text: the question has the same words for both.
 */
export const isRoundLeftBehind = (bound: number, timing: StopwatchState | null): boolean =>
  bound > 0 && timing?.running !== true
