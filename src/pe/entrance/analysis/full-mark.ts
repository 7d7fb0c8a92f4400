import { numText } from '../scoring/numbers.ts'
import type { EntranceProject } from '../standard.ts'

/** What a project's score is out of; 10 where it doesn't say. */
export function fullMarkOf(project: EntranceProject): number {
  return numText(project.max_score) ?? 10
}

/** Whether the project can only take points off. Its score is no share of anything, and 0 is its best. */
export function isDeduction(project: EntranceProject): boolean {
  return fullMarkOf(project) === 0
}
