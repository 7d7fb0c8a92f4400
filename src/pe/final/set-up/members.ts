import { fieldsOf } from '../../../kit/plain-data.ts'

const MOST_MARKS = 1_000_000

/** A text without its margins; anything that is no text counts as empty. */
export const trimmedString = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')

export const isFullMarks = (value: unknown): value is number =>
  typeof value === 'number' && value > 0 && value <= MOST_MARKS

export function ownerOf(owner: unknown): { accountId: string; workspaceId: string } {
  const { accountId, workspaceId } = fieldsOf(owner)
  return { accountId: trimmedString(accountId), workspaceId: trimmedString(workspaceId) }
}
