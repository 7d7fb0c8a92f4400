import type { HomePiece } from './home-context.ts'

/** All that stands in 记录. Loaded after the home page itself. */
export const RecordsPanel: HomePiece = () => null
