import { computed, type ReadonlySignal, type Signal, signal } from '@preact/signals'
import type { Env } from '../../../../kit/env/env.ts'
import type { EntranceProject } from '../../../entrance/standard.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import { createMessages, type Message, type Say } from '../../recording/messages.ts'
import type { PageLife } from '../../recording/page-life.ts'
import { createHandOver } from '../../recording/sending/hand-over.ts'
import { type ComputerRows, followComputerRows } from '../../score-page/computer-rows.ts'
import type { LeaveGuard } from '../../score-page/frame.tsx'
import { isTimingOf } from '../../score-page/heat/timing-key.ts'
import type { FormDrafts } from '../../shell/drafts/store.ts'
import { ownTiming, type StopwatchState } from '../../timing/stopwatch/record.ts'
import { type Choice, createChoice } from './entry/choice.ts'
import { createEntry, type Entry } from './entry/entry.ts'
import type { Exam } from './opening/exam.ts'
import { LISTED_AT_ONCE, readbackContext } from './records/listing.ts'
import { createReceiptWatch } from './records/receipt-watch.ts'
import { createRecorder, type Recorder } from './records/recorder.ts'
import { openShelf } from './records/shelf.ts'
import { followRecords, type Standing } from './records/standing.ts'
import { createWithdrawing, type Withdrawing } from './records/withdrawing.ts'
import { createHeat, type Heat, isRun, timedOf } from './run/heat.ts'
import { keepUp } from './upkeep.ts'
import { openBook, type WorkBook } from './work/book.ts'
import { guardWork } from './work/guard.ts'
import { troubleNotice } from './work/notices.ts'

/** One class practising for its entrance exam. Signals are what the screen shows, functions what a tap does. */
export interface EntranceSession {
  readonly exam: Exam
  readonly book: WorkBook
  readonly standing: Standing
  readonly computer: ComputerRows
  readonly choice: Choice
  readonly entry: Entry
  readonly heat: Heat
  readonly recorder: Recorder
  readonly withdrawing: Withdrawing
  readonly guard: LeaveGuard
  /** What was just done or refused. */
  readonly message: ReadonlySignal<Message | undefined>
  /** What holds until the teacher does something about it. */
  readonly notice: ReadonlySignal<Message | undefined>
  /** Nothing can be added until the page is opened again. */
  readonly stopped: ReadonlySignal<boolean>
  /** How many of the project's latest records the list draws; a school year's would slow every key. */
  readonly unfolded: Signal<number>
  mayRecord(): boolean
  /** The project on the screen is timed, or laps wait for their runners. */
  isTiming(): boolean
  /** What the open timing is for, where that is one of the exam's; it follows the stopwatch. */
  timedProject(): EntranceProject | undefined
  say: Say
}

interface Deps {
  env: Pick<Env, 'local' | 'clock' | 'page' | 'random'>
  hub: MHub
  drafts: FormDrafts
  life: PageLife
  exam: Exam
  /** The timing that the phone's stopwatch holds. */
  timing(): StopwatchState | null
}

const SAID_MS = 6000

export function createSession({ env, hub, drafts, life, exam, timing }: Deps): EntranceSession {
  const place = { exam, scope: life.binding.formScope }
  const { message, say, hush } = createMessages(env.clock, SAID_MS)
  const book = openBook(env, drafts, place)
  const shelf = openShelf(drafts, place)
  // A project that is typed in since has no stopwatch to end the timing with.
  const isTimed = (project: EntranceProject) =>
    isRun(project) && isTimingOf(timedOf(exam, project), ownTiming(timing()), env.page.address())
  const timedProject = () => exam.projects.find(isTimed)
  const timingHere = () => {
    const project = book.project.peek()
    return project && isTimed(project) ? timing() : null
  }
  const { guard, mayRecord, stopwatchOpen, isTiming, hasOpenWork } = guardWork({
    life,
    book,
    timing: timingHere,
    say,
  })

  const handOver = createHandOver(env, { hub, life })
  const standing = followRecords({ env, hub, life, handOver, exam, book, shelf })
  const recorder = createRecorder({ env, life, handOver, checks: standing.checks, exam, book, shelf, say })
  const { send } = recorder
  const withdrawing = createWithdrawing({ hub, life, handOver, book, shelf, standing, mayRecord, send, say })
  const watch = createReceiptWatch({ hub, standing, message, say })
  const choice = createChoice({ exam, book, mayRecord, stopwatchOpen, hasOpenWork, timedProject, say })

  const timed = timedProject()
  if (timed) choice.returnTo(timed)
  if (book.misfit && !book.blocked) say('warn', book.misfit, { action: { label: '知道了', press: hush } })
  keepUp({ page: env.page, life, book, standing, withdrawing, watch, send })

  return {
    exam,
    book,
    standing,
    computer: followComputerRows(computed(() => readbackContext(exam, life.config, book.project.value))),
    choice,
    entry: createEntry({ hub, life, exam, book, standing, recorder, watch, mayRecord, isTiming, say }),
    heat: createHeat({ exam, book, recorder, mayRecord, stopwatchOpen, say }),
    recorder,
    withdrawing,
    guard,
    message,
    notice: troubleNotice({ page: env.page, life, book, recorder }),
    stopped: computed(() => book.blocked || life.ended.value !== ''),
    unfolded: signal(LISTED_AT_ONCE),
    mayRecord,
    isTiming,
    timedProject,
    say,
  }
}
