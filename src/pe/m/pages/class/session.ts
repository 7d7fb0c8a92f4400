/*
 * Puts together the working state of one class test page from a roster and lesson that are already
 * settled. The item to begin with is chosen first, then the book opens its draft, and everything
 * made afterwards shares that book. Entry, heat and the forgotten scores save into the book and
 * then call one common send, which passes the unsent records of the open test to the hand-over.
 * Most later steps take functions or signals from earlier ones, so the order of construction
 * matters. Upkeep and the takeover of times come last, because they need the finished parts.
 */
import { computed, type ReadonlySignal, type Signal, signal } from '@preact/signals'
import type { Env } from '../../../../kit/env/env.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import { createMessages, type Message, type Say } from '../../recording/messages.ts'
import type { PageLife } from '../../recording/page-life.ts'
import { createHandOver } from '../../recording/sending/hand-over.ts'
import { createSending } from '../../score-page/sending.ts'
import type { FormDrafts } from '../../shell/drafts/store.ts'
import type { LessonResolution } from '../../shell/lessons/resolution.ts'
import { type OpenTiming, ownTiming, type StopwatchState } from '../../timing/stopwatch/record.ts'
import { createEntry, type Entry } from './entry/entry.ts'
import { type Forgotten, forgottenItem, openForgotten } from './entry/forgotten.ts'
import { createScoring } from './entry/scoring.ts'
import { createExits, type Exits } from './exits.ts'
import { openHistory, type PhoneHistory } from './history/phone-history.ts'
import type { TestsOpening } from './opening.ts'
import { createRecovery, type Recovery } from './records/recovery.ts'
import { followScores } from './records/scores.ts'
import { unsentOf } from './records/sending.ts'
import type { RowStanding } from './records/standing.ts'
import { createWithdrawing, type Withdrawing } from './records/withdrawing.ts'
import { createHeat, type Heat } from './run/heat.ts'
import { isTimingOf } from './run/stopwatch-key.ts'
import { takeOverTimes } from './run/timer-takeover.ts'
import { bookPlace, type KeptTest, needsStudent, openBook, storedAt, type TestBook } from './test/book.ts'
import type { ClassScoreOperation, Pupil } from './test/class-test.ts'
import { createTestDays } from './test/days.ts'
import { hasTimes, readTest } from './test/draft.ts'
import { firstItem } from './test/first-item.ts'
import { guardTests } from './test/guard.ts'
import { createItemMemory } from './test/item-memory.ts'
import { followLeftHeats, type LeftHeat } from './test/left-heats.ts'
import { leftBehindNotice, troubleNotice } from './test/notices.ts'
import { pupilsOf } from './test/pupils.ts'
import { createSettings, type Settings } from './test/settings.ts'
import { tidyTests } from './test/tidy.ts'
import { keepUp } from './upkeep.ts'

/**
 * Only the outcome with state 'open' is accepted, so roster, class and lesson need no further
 * check here.
 */
type Opened = Extract<TestsOpening<{ state: string; peClassId: string }>, { state: 'open' }>

/** One class going through its tests. Signals are what the screen shows, functions what a tap does. */
export interface ClassTestSession extends Pick<TestBook, 'item' | 'test'> {
  readonly place: { className: string; classId: string; peClassId: string }
  readonly pupils: readonly Pupil[]
  readonly lesson: LessonResolution
  readonly standings: ReadonlySignal<ReadonlyMap<string, RowStanding>>
  /** What was just done or refused; it goes by itself. */
  readonly message: ReadonlySignal<Message | undefined>
  /** What holds until the teacher does something about it. */
  readonly notice: ReadonlySignal<Message | undefined>
  /** Why some scores could not leave the test; empty while nothing holds them up. */
  readonly stuck: ReadonlySignal<string>
  /** Why nothing can be added any more; empty while it can. */
  readonly blocked: ReadonlySignal<string>
  /**
   * Writable, unlike the signals around it, so the screen can open and close the list itself.
   */
  readonly listOpen: Signal<boolean>
  readonly entry: Entry
  readonly heat: Heat
  /** For a lesson that is closed. */
  readonly forgotten: Forgotten
  readonly settings: Settings
  readonly recovery: Recovery
  readonly history: PhoneHistory
  readonly withdrawing: Withdrawing
  readonly exits: Exits
  /** Changes whenever a stored receipt may have changed. */
  readonly news: ReadonlySignal<number>
  /** Where records go. */
  readonly destination: string
  /** Part of the stopwatch's key that tells lessons apart. */
  readonly lessonScope: string
  /** Why the lesson takes nothing but what was measured or typed in it; empty while it takes scores. */
  readonly closed: string
  /** Of another lesson. */
  readonly leftHeat: ReadonlySignal<LeftHeat | undefined>
  mayRecord(): boolean
  /** The open timing, running or paused, where it is one of this test. */
  timing(): OpenTiming | undefined
  /** There is one. No other timing holds the page. */
  stopwatchOpen(): boolean
  /** Whatever stands on the screen is in the draft. */
  isKept(): boolean
  /** Why the computer refused it, in the computer's words. */
  reasonOf(refused: ClassScoreOperation): string
  say: Say
}

interface Deps {
  env: Pick<Env, 'local' | 'session' | 'clock' | 'page' | 'random'>
  hub: MHub
  drafts: FormDrafts
  life: PageLife
  opened: Opened
  /** The timing that the phone's stopwatch holds. */
  timing(): StopwatchState | null
  /** Told of an address before it is opened. */
  forward(address: string): void
}

const SAID_MS = 6000

export function createSession({ env, hub, drafts, life, opened, timing, forward }: Deps): ClassTestSession {
  const { roster, peClassId, lesson } = opened
  const closed = signal(opened.closed ?? '')
  // `peek` reads without subscribing, so a computed that asks this does not run again when
  // `closed` changes.
  const isClosed = () => closed.peek() !== ''
  const { className, classId, key } = roster
  const { formScope: scope, destination } = life.binding
  const place = { className, classId, peClassId }
  const pupils = pupilsOf(roster.students)
  // Without a usable lesson this is undefined: drafts then get no lesson part in their id, and a
  // new test takes today's date.
  const context = lesson.ok ? lesson.context : undefined
  const reload = () => env.page.reload()
  const { message, say, hush } = createMessages(env.clock, SAID_MS)
  const handOver = createHandOver(env, { hub, life })
  // A hand-over number also names each new test. `beganAt` reads its second dash-separated part in
  // base 36 as milliseconds, so a name like a-rs-1 gives 27 × 36 + 28 = 1000. Numbers of another
  // shape would break the check for tests of earlier days.
  const days = createTestDays({ dayOf: hub.localDate, lesson: context, name: () => handOver.number().qid })
  const memory = createItemMemory(env.local, key, hub.localDate)
  // Fixes the draft ids. Class key 7 and item Run give class:7:Run; a lesson appends its encoded
  // identity, which keeps its tests apart from others of the same class.
  const shelf = bookPlace(roster, context, scope)
  const timed = { ...place, lessonScope: shelf.id.lesson }
  const address = env.page.address()
  // This has to be settled before the book opens, so stored drafts are only read here, through
  // `storedAt`, and none is opened.
  const first = firstItem({
    place: timed,
    address,
    open: ownTiming(timing()),
    recalled: memory.recall(),
    // `readTest` restores against the student list stored in the draft itself, so times of
    // students who have since left the class count too.
    holdsTimes: ({ name }) => hasTimes(readTest(storedAt(drafts, shelf, name))),
    forgotten: (name) => forgottenItem(name, storedAt(drafts, shelf, name), pupils),
  })
  // Reading a draft depends on `isClosed`: in a closed lesson a measured time is turned into a
  // lap, otherwise the stored turn is checked against the pupils.
  const book = openBook({ env, drafts, days, pupils, isClosed, say, reload }, shelf, first)
  // The answer depends on the item open at the moment of asking. Once another item is opened, the
  // same timing may give undefined here although the stopwatch still holds it.
  const timingHere = () => {
    const open = ownTiming(timing())
    return isTimingOf({ ...timed, item: book.item.peek() }, open, address) ? open : undefined
  }
  const stopwatchOpen = () => timingHere() !== undefined
  const history = openHistory(env, drafts, { id: key || '未选择班级', scope })
  const { checks, standings, standing, isBooked, isDone, hasUnsent } = followScores({
    env,
    hub,
    life,
    book,
    history,
  })
  // `settings` is declared further down. The arrow function puts off its use until the notice's
  // action is pressed; passing the method directly would fail here.
  const leftBehind = computed(() =>
    leftBehindNotice({ book, days, pupils, startNew: () => void settings.startNewTest() }),
  )
  const { blocked, mayRecord, maySettle, isRosterStale } = guardTests({
    env,
    hub,
    life,
    place,
    lesson: context,
    pupils,
    book,
    days,
    closed,
    isBusy: () => leftBehind.peek() !== undefined,
    stopwatchOpen,
  })

  const sending = createSending({ handOver, checks })
  const sendAll = (test: KeptTest) => sending.send(() => unsentOf(test, history))
  const send = () => void sendAll(book.kept.peek())
  // What is unsent is looked up after the wait, on the test passed in, so a score added meanwhile
  // gives false, and opening another item does not change which test is meant.
  const allSent = async (test: KeptTest) => (await sendAll(test)) && !hasUnsent(test.now.peek())
  const inherited = signal(true)
  // The flag falls before sending, so trouble from this very send is no longer reported as
  // inherited. Plain `send`, used by upkeep and by the notice's retry, leaves the flag alone.
  const sendSaved = () => {
    inherited.value = false
    send()
  }
  const scoring = createScoring({ hub, life, handOver, place, standing })
  const entry = createEntry({
    hub,
    life,
    book,
    scoring,
    pupils,
    standing,
    mayRecord,
    send: sendSaved,
    say,
    hush,
  })
  const heat = createHeat({
    book,
    isClosed,
    scoring,
    pupils,
    mayRecord,
    maySettle,
    // A paused timing is still open but does not run: `stopwatchOpen` is then true and this is
    // false.
    stopwatchRuns: () => timingHere()?.running === true,
    send: sendSaved,
    say,
  })
  const forgotten = openForgotten({
    book,
    scoring,
    pupils,
    standing,
    maySettle,
    send: sendSaved,
    say,
  })
  // Starts open when nobody is chosen and the item is not a timed one.
  const listOpen = signal(needsStudent(book))
  const settings = createSettings({
    drafts,
    scope,
    book,
    days,
    memory,
    entry,
    inLesson: lesson.ok,
    mayRecord,
    isRosterStale,
    stopwatchOpen,
    allSent,
    isDone,
    say,
    // Works the list out afresh for the test now open, overriding whatever the teacher had set by
    // hand.
    opened() {
      listOpen.value = needsStudent(book)
    },
  })
  const recovery = createRecovery({ hub, life, handOver, checks, book, isBooked, mayRecord, say })
  const withdrawing = createWithdrawing({
    env,
    hub,
    life,
    place,
    history,
    tests: { env, drafts, book, scope },
    say,
  })
  const exits = createExits({ env, hub, lesson, book, entry, mayRecord, stopwatchOpen, say, forward })
  const tidy = () =>
    tidyTests({ env, drafts, life, scope, book, handOver, checks, dayOf: hub.localDate, isDone })

  // Reads all three signals by `value`, so it follows each of them. In `notice` it goes before the
  // one about a test left behind, which shows only when this gives nothing.
  const trouble = computed(() =>
    troubleNotice({
      blocked: blocked.value,
      stuck: sending.stuck.value,
      inherited: inherited.value,
      reload,
      sendAgain: send,
    }),
  )

  keepUp({ env, life, book, days, recovery, withdrawing, news: checks.news, mayRecord, send, tidy })
  // Decided once, at creation. In a closed lesson the book has already made a lap of any single
  // measured time while reading the draft.
  if (!isClosed()) takeOverTimes({ env, classId, book, entry, heat, settings, hasUnsent, allSent, say })

  return {
    place,
    pupils,
    lesson,
    lessonScope: shelf.id.lesson,
    // A getter, so each reader gets the present value instead of a copy from the time of creation.
    get closed() {
      return closed.value
    },
    leftHeat: followLeftHeats({ env, drafts, life, place, shelf, pupils }),
    destination,
    item: book.item,
    test: book.test,
    standings,
    news: checks.news,
    stuck: sending.stuck,
    blocked,
    listOpen,
    message,
    notice: computed(() => trouble.value ?? leftBehind.value),
    entry,
    heat,
    forgotten,
    settings,
    recovery,
    history,
    withdrawing,
    exits,
    mayRecord,
    timing: timingHere,
    stopwatchOpen,
    // `add` shows a result even when storing it failed, so what is on the screen can be ahead of
    // the draft; its `trouble` text tells.
    isKept: () => life.holds() && book.kept.peek().trouble.peek() === '',
    // Gives empty text both when there is no receipt and when the receipt has no reason.
    reasonOf: ({ qid }) => hub.receipt(qid)?.reason ?? '',
    say,
  }
}
