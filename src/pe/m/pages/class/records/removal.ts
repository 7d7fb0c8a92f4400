import type { Env } from '../../../../../kit/env/env.ts'
import { draftIds } from '../../../recording/draft-ids.ts'
import type { FormDrafts } from '../../../shell/drafts/store.ts'
import type { TestBook } from '../test/book.ts'
import type { ClassScoreOperation, ClassTestRow } from '../test/class-test.ts'
import { rawOf } from './operations.ts'

/** A score with everything that rests on it, and the test that holds them. */
export interface HeldScore {
  /** The score itself first, then the corrections that were made after it. */
  operations: readonly ClassScoreOperation[]
  /** Takes the operation and those after it out of its test. False: the test could not be saved. */
  remove(qid: string): boolean
}

interface Deps {
  env: Pick<Env, 'local'>
  drafts: FormDrafts
  book: TestBook
  scope: string
}

/** Finds a score that has left its test: in the one on the screen, in another item's, or in a finished one. */
export function findScore({ env, drafts, book, scope }: Deps, qid: string): HeldScore | undefined {
  const open = operationsFrom(book.test.peek().rows, qid)
  if (open.length > 0) {
    const remove = (from: string) => {
      const test = book.test.peek()
      return book.change({ ...test, rows: rowsWithout(test.rows, from) })
    }
    return { operations: open, remove }
  }
  for (const kind of ['class', 'class-session']) {
    for (const id of draftIds(env, drafts, { kind, scope })) {
      // Most drafts need not be read.
      if (!env.local.get(drafts.key(kind, id, scope))?.includes(qid)) continue
      const draft = drafts.read<{ pending: ClassTestRow[]; revision: number }>(kind, id, scope)
      const operations = operationsFrom(draft?.pending ?? [], qid)
      if (!draft || operations.length === 0) continue
      const remove = (from: string) => {
        const pending = rowsWithout(draft.pending, from)
        return drafts.write(kind, id, { ...draft, pending, revision: draft.revision + 1 }, scope)
      }
      return { operations, remove }
    }
  }
  return undefined
}

function operationsFrom(rows: readonly ClassTestRow[], qid: string): readonly ClassScoreOperation[] {
  for (const { operations } of rows) {
    const at = operations.findIndex((operation) => operation.qid === qid)
    if (at >= 0) return operations.slice(at)
  }
  return []
}

/** A student whose first score goes has none any more. */
function rowsWithout(rows: readonly ClassTestRow[], qid: string): ClassTestRow[] {
  return rows.flatMap((row) => {
    const at = row.operations.findIndex((operation) => operation.qid === qid)
    if (at < 0) return [row]
    const operations = row.operations.slice(0, at)
    const last = operations.at(-1)
    return last ? [{ ...row, operations, score: rawOf(last) }] : []
  })
}
