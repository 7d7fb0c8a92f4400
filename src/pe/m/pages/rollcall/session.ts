/*
 * Wires the parts of one open roll call together and returns the signals and functions that the
 * screen uses. The lesson, hand-over and stored work come first; sending, earlier calls and leaves
 * are built around them and share one set of receipt checks. An effect runs their settling again
 * when those checks bring news. The standing is then derived from all this, marking and submit
 * build on the standing, and the watcher, the first send and the tidying start last, when
 * everything they are handed exists.
 */
import { computed, effect, type ReadonlySignal } from '@preact/signals'
import type { Env } from '../../../../kit/env/env.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import type { ClassOpening } from '../../recording/class/opening.ts'
import { createMessages, type Message } from '../../recording/messages.ts'
import type { PageLife } from '../../recording/page-life.ts'
import { createHandOver } from '../../recording/sending/hand-over.ts'
import { createReceiptChecks } from '../../recording/sending/receipt-checks.ts'
import type { FormDrafts } from '../../shell/drafts/store.ts'
import { followCalled } from './earlier/called.ts'
import { type EarlierCalls, followEarlierCalls } from './earlier/calls.ts'
import { followLeftCalls, type LeftCalls } from './earlier/left-calls.ts'
import { offerNextCall } from './earlier/next-call.ts'
import { createLeaveClosing, type LeaveClosing } from './leave/closing.ts'
import { createLeaveLedger } from './leave/ledger.ts'
import { createPageLesson, type PageLesson } from './lesson/lesson.ts'
import { createMarking, type Marking } from './marking/marking.ts'
import { type Pupil, pupilOf } from './marking/marks.ts'
import { createGive } from './records/give.ts'
import type { CalledClass } from './records/message.ts'
import { createSending } from './records/sending.ts'
import { followStanding, type Standing } from './records/standing.ts'
import { createSubmit, lateSubmit } from './records/submit.ts'
import { tidySoon } from './records/tidy.ts'
import { openWork, type Work } from './records/work.ts'
import { watchRollCall } from './watch.ts'

/** One class being called. Signals are what the screen shows, functions what a tap does. */
export interface RollCallSession
  extends Marking,
    Pick<Standing, 'marks' | 'phase' | 'locked' | 'closed'>,
    Pick<Work, 'notice' | 'noted' | 'dropLegacy'> {
  readonly pupils: readonly Pupil[]
  readonly place: CalledClass
  readonly date: ReadonlySignal<string>
  readonly busy: ReadonlySignal<boolean>
  /** What the teacher should know; it stands above the main button. */
  readonly message: ReadonlySignal<Message | undefined>
  readonly lesson: PageLesson
  /** Missing on a lesson's page: a lesson has one roll call. */
  readonly earlier: EarlierCalls | undefined
  readonly left: LeftCalls
  readonly leaves: LeaveClosing
  /** Changes when the lists of the week may have changed. */
  readonly news: ReadonlySignal<number>
  /** The main button. */
  submit(): void
}

export interface SessionDeps {
  env: Pick<Env, 'local' | 'clock' | 'page' | 'random'>
  hub: MHub
  drafts: FormDrafts
  life: PageLife
  /**
   * Only the open state fits this type, so a class that could not be opened has to be dealt with
   * before a session is made.
   */
  opened: Extract<ClassOpening<{ state: string; peClassId: string }>, { state: 'open' }>
  /** Told of each address that the page is about to open. */
  forward(address: string): void
}

export function createSession({ env, hub, drafts, life, opened, forward }: SessionDeps): RollCallSession {
  const { page, clock } = env
  const { roster, peClassId } = opened
  const place = { className: roster.className, classId: roster.classId, peClassId }
  const pupils = roster.students.map((student) => pupilOf(student, roster.className))
  // Renamed because this is only what was said through `say`; the `message` that the screen gets
  // comes from followStanding, which takes this as one of its inputs.
  const { message: said, say, hush } = createMessages(clock)
  const reload = { label: '刷新', press: () => page.reload() }

  const lesson = createPageLesson({ page, hub, life, opened: opened.lesson, place, forward })
  // Undefined when the page was not opened for a lesson. That decides below whether earlier calls
  // are followed and whether another call can be offered.
  const { context } = lesson
  const handOver = createHandOver(env, { hub, life })
  const work = openWork({ env, hub, drafts, life, handOver, rosterKey: roster.key, pupils, lesson: context })

  const ledger = createLeaveLedger(env, hub)
  const { give, followCalls } = createGive({ env, hub, life, work, handOver })
  // The list is passed as a function because `sending`, `earlier` and `leaves` are declared
  // further down and two of them need `checks` themselves. It must not be called before `leaves`
  // is assigned, or reading these constants would throw.
  const checks = createReceiptChecks(env, { hub, life }, () => [
    ...sending.open(),
    ...(earlier?.open() ?? []),
    ...leaves.open(),
  ])
  const sending = createSending({
    env,
    hub,
    life,
    work,
    handOver,
    give,
    checks,
    ledger,
    lesson: context,
    say,
  })
  const { verdict, busy } = sending
  // On a lesson's page this stays undefined, so the optional calls on it do nothing and
  // `callAgain` below is undefined as well.
  const earlier = context
    ? undefined
    : followEarlierCalls({ env, drafts, life, handOver, give, ledger, id: work.draft.id, verdict })
  const leaves = createLeaveClosing({ hub, life, ledger, handOver, checks, roster, say, busy })
  effect(() => {
    // The value itself is not used; reading it subscribes the effect, so the steps below run again
    // with each change of the news.
    checks.news.value
    // Settling is held back while a send is under way. As `busy` is read here, the effect runs
    // again once it turns false, so news that came in meanwhile is still settled.
    if (!busy.value) sending.settle()
    work.readNoted()
    earlier?.settle()
    leaves.paint()
  })
  const left = followLeftCalls({
    env,
    hub,
    drafts,
    life,
    place,
    pupils,
    rosterKey: roster.key,
    work,
    handOver,
    give,
    followCalls,
    ledger,
    news: checks.news,
    verdict,
    say,
  })
  const called = followCalled({
    env,
    hub,
    handOver,
    place,
    work,
    inLesson: context !== undefined,
    followCalls,
    news: checks.news,
  })
  const callAgain = earlier && offerNextCall({ page, hub, life, work, earlier, say, hush })

  // `stale` and `over` are signals that go on to watchRollCall, which writes to them when the list
  // no longer holds or the lesson's day has passed.
  const { marks, phase, locked, closed, message, stale, over } = followStanding({
    hub,
    life,
    lesson,
    work,
    handOver,
    news: checks.news,
    verdict,
    said,
    called,
    reload,
    callAgain,
    handInLate: lateSubmit({ life, place, pupils, work, handOver, sending, say, reload }),
  })
  // `change` is taken out because it is for createSubmit alone; the rest goes to the watcher and,
  // spread, to the screen.
  const { change, ...marking } = createMarking({
    clock,
    hub,
    life,
    work,
    locked,
    lessonDate: context?.date,
    say,
    hush,
    reload,
  })
  const submit = createSubmit({
    hub,
    life,
    place,
    pupils,
    lesson,
    work,
    handOver,
    sending,
    phase,
    change,
    say,
    callAgain,
  })

  watchRollCall({
    page,
    hub,
    life,
    place,
    lesson,
    work,
    marking,
    sending,
    stale,
    over,
    say,
    hush,
  })
  // Not awaited, so the session is returned without waiting for the outcome.
  void sending.send()
  tidySoon({ env, hub, drafts, life, work, handOver, give, checks, ledger, leaves, verdict })

  return {
    ...marking,
    pupils,
    place,
    marks,
    date: computed(() => work.now.value.date),
    phase,
    locked,
    closed,
    busy,
    message,
    notice: work.notice,
    noted: work.noted,
    lesson,
    earlier,
    left,
    leaves,
    news: checks.news,
    submit,
    dropLegacy: work.dropLegacy,
  }
}
