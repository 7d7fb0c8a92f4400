import type { Commits } from './commit.ts'
import type { Sheet } from './sheet.ts'
import type { Standing } from './standing.ts'

/** What every way of recording an item works with. */
export interface ItemWork {
  sheet: Sheet
  standing: Standing
  commits: Commits
}
