import type { ReadonlySignal, Signal } from '@preact/signals'
import type { Env } from '../../../../kit/env/env.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import type { PageLife } from '../../recording/page-life.ts'
import type { HandOver } from '../../recording/sending/hand-over.ts'
import type { ComputerRows } from '../../score-page/computer-rows.ts'
import type { OpenTiming } from '../../timing/stopwatch/record.ts'
import type { FitnessTest } from './opening/open-test.ts'
import type { Voice } from './voice.ts'
import type { Shelf } from './work/shelf.ts'

/** What the work on every item of the page has in common. */
export interface Desk extends Voice {
  env: Pick<Env, 'local' | 'clock' | 'random' | 'page'>
  hub: MHub
  life: PageLife
  test: FitnessTest
  shelf: Shelf
  computer: ComputerRows
  /** Changes whenever a stored receipt may have changed. */
  news: ReadonlySignal<number>
  /** This page's own timing, running or paused. */
  timing: ReadonlySignal<OpenTiming | undefined>
  /** Results come first and are given to students afterwards; else the student comes first. */
  timingMode: Signal<boolean>
  /** How the students are ordered when a result is given to one: `plan`, `name` or `initial`. */
  candidateSort: Signal<string>
  number: HandOver['number']
  /** Hands over behind the page what has its number in this draft. True when all of it has left. */
  send(draftId: string): Promise<boolean>
  /** Results have gone to the batch on the screen. */
  committed(): void
}
