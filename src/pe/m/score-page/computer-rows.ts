import { computed, type ReadonlySignal, signal } from '@preact/signals'
import type { ScoreReadbackContext } from '../score-entry/readback/merge.ts'
import type { ComputerScoreRow } from '../score-entry/readback/merge-text.ts'
import { scopeOf } from '../score-entry/readback/mirror.ts'

/** What the computer holds of the project on the screen. `ComputerScores` reads it; the page's logic asks here. */
export interface ComputerRows {
  readonly context: ReadonlySignal<ScoreReadbackContext>
  /** Equal for two contexts of the same class, batch and project. */
  readonly scope: ReadonlySignal<string>
  /** Nothing while the computer has not been read for this scope: that is not the same as no scores. */
  readonly rows: ReadonlySignal<readonly ComputerScoreRow[] | undefined>
  /** The rows of one student; none for one without a `student_uid`. Whoever computes from it follows `rows`. */
  of(studentUid: string): readonly ComputerScoreRow[]
  /** Takes what was read for a context; null when earlier rows do not count any more. */
  take(rows: readonly ComputerScoreRow[] | null, readFor: ScoreReadbackContext): void
}

/** `context`: what the page works on, computed from its signals. Rows of another project are never shown. */
export function followComputerRows(context: ReadonlySignal<ScoreReadbackContext>): ComputerRows {
  const last = signal<{ scope: string; rows: readonly ComputerScoreRow[] } | undefined>(undefined)
  const scope = computed(() => scopeOf(context.value))
  const rows = computed(() => (last.value?.scope === scope.value ? last.value.rows : undefined))
  return {
    context,
    scope,
    rows,
    of: (uid) => rows.value?.filter(({ student_uid }) => uid && student_uid === uid) ?? [],
    take(read, readFor) {
      last.value = read ? { scope: scopeOf(readFor), rows: read } : undefined
    },
  }
}
