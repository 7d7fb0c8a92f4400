import { codeOf, messageOf } from './errors.ts'
import type { Journal } from './journal.ts'

export interface Guarded<T> {
  kind: string
  snapshot: unknown
  work(): Promise<T>
  undo(): Promise<unknown>
  /** Stands between the two reasons when the undoing fails as well. */
  undoFailed: string
}

/** Runs work that is undone when it fails: at once, or by the next page when this one doesn't live to do it. */
export async function underJournal<T>(
  journal: Journal,
  { kind, snapshot, work, undo, undoFailed }: Guarded<T>,
): Promise<T> {
  await journal.begin(kind, snapshot)
  try {
    const result = await work()
    await journal.finish()
    return result
  } catch (cause) {
    throw await afterUndoing(cause, undoFailed, async () => {
      if (codeOf(cause) !== 'FITNESS_SYNC_PROTECTED') await undo()
      await journal.finish()
    })
  } finally {
    journal.abandon()
  }
}

/** Undoes, and gives the error to throw: the cause, or one that tells of both failures. */
export async function afterUndoing(
  cause: unknown,
  undoFailed: string,
  undo: () => unknown,
): Promise<unknown> {
  try {
    await undo()
    return cause
  } catch (failure) {
    return new Error(`${messageOf(cause)}；${undoFailed}：${messageOf(failure)}`, { cause })
  }
}
