import type { HomePiece } from './home-context.ts'

/** What follows the queue bar on every panel: how many records wait for the teacher, and how many for the computer. */
export const QueueNote: HomePiece = () => null
