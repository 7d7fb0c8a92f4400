import { fieldsOf, listOf, textOf } from '../../../../../kit/plain-data.ts'
import type { LocalRosterEntry, SubmitResult } from '../../../hub/records.ts'

/** The computer's question whether a sent student is one whom it holds under another number. */
export interface RosterConflict {
  key: string
  name: string
  number: string
  /** How many of that name the computer has. */
  namesakes: number
  /** There is no doubt who "the same person" would be. */
  mayMerge: boolean
}

export type Decision = 'merge' | 'keep'

export type Decisions = Partial<Record<Decision, string[]>>

const LONGEST_KEY = 160

/** The questions in a reply, as far as they are about students who were sent. */
export function conflictsIn(reply: SubmitResult, sent: readonly LocalRosterEntry[]): RosterConflict[] {
  const conflicts = fieldsOf(reply['result'] ?? reply['data'])['conflicts']
  return listOf(conflicts).flatMap((conflict) => {
    const { key, name, number: given, existing } = fieldsOf(conflict)
    const number = textOf(given)
    if (typeof key !== 'string' || key.length > LONGEST_KEY || typeof name !== 'string') return []
    if (!sent.some((row) => row.name === name && textOf(row.number) === number)) return []
    const numbers = listOf(existing).map((student) => textOf(fieldsOf(student)['number']))
    const mayMerge = numbers.length === 1 && numbers[0] !== '' && number !== ''
    return [{ key, name, number, namesakes: numbers.length, mayMerge }]
  })
}

/** Nothing while one of the conflicts is undecided. */
export function decisionsOf(
  conflicts: readonly RosterConflict[],
  chosen: ReadonlyMap<string, Decision | undefined>,
): Decisions | undefined {
  const keys = conflicts.map(({ key }) => key)
  if (keys.some((key) => !chosen.get(key))) return undefined
  const keysOf = (decision: Decision) => keys.filter((key) => chosen.get(key) === decision)
  return { merge: keysOf('merge'), keep: keysOf('keep') }
}
