import { computed, type ReadonlySignal, signal } from '@preact/signals'
import type { Env } from '../../../../../kit/env/env.ts'
import { oneByOne } from '../../../recording/one-by-one.ts'
import type { PageLife } from '../../../recording/page-life.ts'
import { type Book, type Chosen, chosenIn } from './book.ts'
import type { Exam } from './exams.ts'
import type { Pupil } from './pupils.ts'
import { hasUnsaved } from './sheet.ts'

/** The items with times or a typed result that nobody has handed in. Their sheets may never be opened again. */
export interface LeftWork {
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
  pupils: readonly Pupil[]
}

export function followLeftWork({ env, life, exams, book, pupils }: Deps): LeftWork {
  const holding = signal<readonly Chosen[]>([])

  function look({ exam, item }: Chosen): void {
    const others = holding.peek().filter((one) => one.item !== item)
    const sheet = book.glanceAt({ exam, item })
    // What was typed for somebody who has left the class can be given to nobody.
    const typedFor = pupils.find(({ key }) => key === sheet.current)
    const hasWork = sheet.laps.length > 0 || (typedFor !== undefined && hasUnsaved(sheet, typedFor))
    if (hasWork || others.length < holding.peek().length) {
      holding.value = hasWork ? [...others, { exam, item }] : others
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
