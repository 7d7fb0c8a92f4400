import type { HomePiece } from './home-context.ts'

/** All that stands in 我的. Loaded after the home page itself. */
export const MePanel: HomePiece = () => null
