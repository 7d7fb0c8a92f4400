import { computed, type ReadonlySignal } from '@preact/signals'
import type { Say } from '../../../recording/messages.ts'
import type { RowStanding } from '../records/standing.ts'
import type { TestBook } from '../test/book.ts'
import { type ClassTest, type Pupil, rowOf, withTyped } from '../test/class-test.ts'
import { readTest, storedItem } from '../test/draft.ts'
import type { ClassTestItem, TestItem } from '../test/items.ts'
import { readResult, resultPreview } from './results.ts'
import type { Scoring } from './scoring.ts'

/** A result that was typed for a student, and whose button was forgotten. */
export interface ForgottenResult {
  pupil: Pupil
  raw: number
  /** As the teacher should read it. */
  text: string
}

/** What the test holds of them. Nobody who has left the class can get one. */
export const forgottenIn = (
  test: ClassTest,
  preset: ClassTestItem,
  pupils: readonly Pupil[],
): ForgottenResult[] =>
  pupils.flatMap((pupil) => {
    const typed = test.inputs[pupil.uid] ?? ''
    const raw = readResult(typed, preset)
    const isSaved = rowOf(test, pupil.uid)?.score === raw
    return raw === undefined || isSaved || !pupil.certain
      ? []
      : [{ pupil, raw, text: resultPreview(typed, preset) }]
  })

/** The item of a stored test, where it holds any. */
export function forgottenItem(name: string, stored: unknown, pupils: readonly Pupil[]): TestItem | undefined {
  const [item, test] = [storedItem(name, stored), readTest(stored)]
  return item && test && forgottenIn(test, item.preset, pupils).length > 0 ? item : undefined
}

/** The ways on with them once their lesson is over. */
export interface Forgotten {
  readonly results: ReadonlySignal<readonly ForgottenResult[]>
  /** Makes it a score of the lesson's day. */
  save(result: ForgottenResult): void
  drop(result: ForgottenResult): void
}

interface Deps {
  book: TestBook
  scoring: Scoring
  pupils: readonly Pupil[]
  standing(uid: string): RowStanding | undefined
  maySettle(): boolean
  /** Hands over what was saved. */
  send(): void
  say: Say
}

export function openForgotten(deps: Deps): Forgotten {
  const { book, scoring, pupils, standing, maySettle, send, say } = deps
  return {
    results: computed(() => forgottenIn(book.test.value, book.item.value.preset, pupils)),
    save({ pupil, raw, text }) {
      if (!maySettle()) return
      if (standing(pupil.uid)?.refused) return say('warn', '电脑没收下他原来的成绩，请先在原电脑核对')
      const test = book.test.peek()
      const recorded = scoring.record(test, book.item.peek(), pupil, raw)
      if (typeof recorded === 'string') return say('warn', recorded)
      if (!book.change(withTyped(recorded, pupil.uid, ''))) return
      say('ok', `${pupil.name} ${text}，已保存到 ${test.date}`)
      send()
    },
    drop({ pupil }) {
      if (maySettle()) book.change(withTyped(book.test.peek(), pupil.uid, ''))
    },
  }
}
