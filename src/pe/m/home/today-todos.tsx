import type { HomePiece } from './home-context.ts'

/** The section 今日待办, with its heading. */
export const TodayTodos: HomePiece = () => null
