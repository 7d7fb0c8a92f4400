import { computed, type ReadonlySignal, signal } from '@preact/signals'
import type { Env } from '../../../../../kit/env/env.ts'
import { oneByOne } from '../../../recording/one-by-one.ts'
import type { PageLife } from '../../../recording/page-life.ts'
import { type Book, type Chosen, chosenIn } from './book.ts'
import type { Exam } from './exams.ts'

/** The items with times that nobody has handed in. They stay in their sheets, which may never be opened again. */
export interface LeftRounds {
  /** One that is not on the screen. */
  readonly elsewhere: ReadonlySignal<Chosen | undefined>
  /** Call it when the item's sheet has left the screen. */
  look(chosen: Chosen): void
}

interface Deps {
  env: Pick<Env, 'clock'>
  life: Pick<PageLife, 'holds'>
  exams: readonly Exam[]
  book: Book
}

export function followLeftRounds({ env, life, exams, book }: Deps): LeftRounds {
  const holding = signal<readonly Chosen[]>([])

  function look({ exam, item }: Chosen): void {
    const others = holding.peek().filter((one) => one.item !== item)
    const hasTimes = book.glanceAt({ exam, item }).laps.length > 0
    if (hasTimes || others.length < holding.peek().length) {
      holding.value = hasTimes ? [...others, { exam, item }] : others
    }
  }

  async function lookThrough(): Promise<void> {
    for await (const chosen of oneByOne(env.clock, life, chosenIn(exams))) look(chosen)
  }

  lookThrough().catch(() => undefined)
  return {
    elsewhere: computed(() => holding.value.find(({ item }) => item !== book.item.value)),
    look,
  }
}
