import type { HomePiece } from './home-context.ts'

/** All that stands in 训练. Loaded after the home page itself, and not where the app has its own training pages. */
export const TrainingPanel: HomePiece = () => null
