import type { HomePiece } from './home-context.ts'

/** The section 今天要上的课 (`#home-schedule`), with its heading. */
export const TodayLessons: HomePiece = () => null
