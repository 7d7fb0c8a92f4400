/*
 * Builds the working state of one class going through its tests, as one object of signals for the
 * screen and functions for taps. The draft in `book` is the shared centre: `entry`, `heat` and
 * `settings` work on it, and `standings` is computed from its rows together with stored receipts.
 * `send` hands the kept draft over through `sending` and leaves any trouble in `stuck`, which
 * feeds `notice`. Several parts name others that are declared further down, so they are passed as
 * functions that run later, and the order of construction matters.
 */
import { computed, effect, type ReadonlySignal, type Signal, signal } from '@preact/signals'
import type { Env } from '../../../kit/env/env.ts'
import type { MHub } from '../hub/mhub-api.ts'
import { ITEM_PREFIX } from '../hub/outbox/outbox-store.ts'
import type { ClassOpening } from '../recording/class-opening.ts'
import { studentKey } from '../recording/class-roster.ts'
import { watchClass } from '../recording/class-watch.ts'
import { createHandOver } from '../recording/hand-over.ts'
import { createMessages, type Message, type Say } from '../recording/messages.ts'
import type { PageLife } from '../recording/page-life.ts'
import { createReceiptChecks } from '../recording/receipt-checks.ts'
import type { FormDrafts } from '../shell/form-drafts-store.ts'
import { type LessonContext, type LessonResolution, resolveLesson } from '../shell/lesson-resolution.ts'
import { mayHoldTiming } from '../timing/open-timing.ts'
import { beganAt, isEmpty, nextTest } from './draft.ts'
import { createEntry, type Entry } from './entry.ts'
import { createExits, type Exits } from './exits.ts'
import { createHeat, type Heat } from './heat.ts'
import { createItemMemory } from './item-memory.ts'
import { isCustom } from './items.ts'
import { openHistory, type PhoneHistory } from './phone-history.ts'
import { pupilsOf } from './pupils.ts'
import { createRecovery, type Recovery } from './recovery.ts'
import { findScore } from './removal.ts'
import { createScoring } from './scoring.ts'
import { createSending } from './sending.ts'
import { createSettings, type Settings } from './settings.ts'
import { type Books, isSettled, type RowStanding, standingOf, verdictFor } from './standing.ts'
import { type ClassScoreOperation, type ClassTest, freshTest, type Pupil } from './test.ts'
import { openBook, type TestBook } from './test-book.ts'
import { tidyTests } from './tidy.ts'
import { takeOverTimes } from './timer-takeover.ts'
import { createWithdrawing, type Withdrawing } from './withdrawing.ts'

/**
 * Narrowed to the opening that succeeded, so `createSession` has no case for a class that could
 * not be opened.
 */
export type Opened = Extract<ClassOpening<{ state: string; peClassId: string }>, { state: 'open' }>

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
  /** Why nothing can be added any more; empty while it can. */
  readonly blocked: ReadonlySignal<string>
  /**
   * Writable, unlike the other signals here: the screen may open or close the list, and `settings`
   * sets it anew through `opened`.
   */
  readonly listOpen: Signal<boolean>
  readonly entry: Entry
  readonly heat: Heat
  readonly settings: Settings
  readonly recovery: Recovery
  readonly history: PhoneHistory
  readonly withdrawing: Withdrawing
  readonly exits: Exits
  readonly stopwatch: StopwatchLink
  /** Changes whenever a stored receipt may have changed. */
  readonly news: ReadonlySignal<number>
  /** Where records go. */
  readonly destination: string
  /** Part of the stopwatch's key that tells lessons apart. */
  readonly lessonScope: string
  /**
   * Has a side effect: asked after the lesson's day has passed, it also fills `blocked`.
   */
  mayRecord(): boolean
  /** Whatever stands on the screen is in the draft. */
  isKept(): boolean
  /** Why the computer refused it, in the computer's words. */
  reasonOf(refused: ClassScoreOperation): string
  say: Say
}

/** The stopwatch is loaded only where something is timed. */
export interface StopwatchLink {
  /** A timing of this teacher is open, wherever it was started. */
  isOpen(): boolean
  /** Its place on the page is needed. */
  readonly wanted: ReadonlySignal<boolean>
  /** Called once the stopwatch is there; `changed` then looks at it again. */
  connect(running: () => { foreignScope?: true } | null): void
  changed(): void
}

interface Deps {
  env: Pick<Env, 'local' | 'session' | 'clock' | 'page' | 'random'>
  hub: MHub
  drafts: FormDrafts
  life: PageLife
  opened: Opened
  /** Told of an address before it is opened. */
  forward(address: string): void
}

const TIDY_MS = 3000
const SAID_MS = 6000

export function createSession({ env, hub, drafts, life, opened, forward }: Deps): ClassTestSession {
  const { roster, peClassId, lesson } = opened
  const { className, classId } = roster
  const place = { className, classId, peClassId }
  const pupils = pupilsOf(roster.students)
  const context = lesson.ok ? lesson.context : undefined
  const lessonScope = context ? scopeOf(context) : ''
  const { formScope: scope, destination } = life.binding
  const reload = { label: '刷新', press: () => env.page.reload() }

  const { message, say: sayLong, hush } = createMessages(env.clock)
  // `more` is spread last, so a caller's own `ms` wins over the usual 6000.
  const say: Say = (tone, text, more) => sayLong(tone, text, { ms: SAID_MS, ...more })
  // A signal of its own because the clock notifies nobody: `comeBack` sets it, and `found` is then
  // computed again for the new day.
  const today = signal(hub.localDate())
  const stale = signal('')
  // When both reasons exist, the end of the page's life is the one shown.
  const blocked = computed(() => life.ended.value || stale.value)
  // A lesson's scores belong to its date, so recording stops once the local day differs. `||=`
  // keeps a reason that is already there, and nothing in this function empties `stale` again, so
  // the block lasts until the page is reloaded.
  const lessonHolds = () => {
    if (context && context.date !== hub.localDate()) {
      stale.value ||= '本节课已跨日，原草稿保留。请回今日课重新选择。'
    }
    return stale.peek() === ''
  }
  const mayRecord = () => life.holds() && lessonHolds()

  const handOver = createHandOver(env, { hub, life })
  // Each call draws a new number from `handOver` for the test's id. In a lesson the lesson's date
  // is used, elsewhere today's.
  const fresh = () => freshTest(context?.date ?? hub.localDate(), handOver.number().qid)
  // Goes by the moment the test began and not by its `date`, which the teacher can choose. A test
  // begun today but registered for yesterday still counts as today's.
  const beganToday = (test: ClassTest) => hub.localDate(beganAt(test)) === hub.localDate()
  const memory = createItemMemory(env.local, roster.key, hub.localDate)
  const first = memory.recall()
  const book = openBook(
    {
      env,
      drafts,
      say,
      reload: reload.press,
      fresh,
      // Only an empty test outside a lesson can be over; one with content from an earlier day
      // stays and is reported by `found`.
      isOver: (test) => !context && isEmpty(test) && !beganToday(test),
    },
    { kind: 'class', scope, id: { class: `class:${roster.key}`, lesson: lessonScope }, ids: idsOf(opened) },
    first,
  )

  const history = openHistory(drafts, { id: roster.key || '未选择班级', scope })
  // The scores whose entry in the history carries a `voidQid`, kept as a set because `books` looks
  // them up one at a time.
  const voiding = computed(
    () => new Set(history.entries.value.flatMap(({ qid, voidQid }) => (voidQid ? [qid] : []))),
  )
  // Everything by which `standingOf`, `verdictFor` and `isSettled` judge a score. All callers
  // share this one object, so a score is judged alike on the screen, in recovery and when tidying.
  const books: Books = {
    receipt: hub.receipt,
    cancelled: (qid) => hub.cancelledClassscore(qid) !== null,
    waits: (qid) => env.local.get(ITEM_PREFIX + qid) !== null,
    voiding: (qid) => voiding.value.has(qid),
    destination,
  }
  // The callback lists what still awaits an answer: queued scores judged `queued` or `received`,
  // and the withdrawals in the history. It names `standings`, which is declared below, so it must
  // not run before that line has been reached. `peek` keeps it from subscribing its caller.
  const checks = createReceiptChecks(env, { hub, life }, () => [
    ...[...standings.peek().values()]
      .flatMap(({ active }) => active)
      .filter((one) => one.queued && ['queued', 'received'].includes(verdictFor(one, books)))
      .map(({ qid }) => qid),
    ...history.entries.peek().flatMap(({ voidQid }) => voidQid ?? []),
  ])
  const rows = computed(() => book.test.value.rows)
  const standings = computed(() => {
    // Reading the value is the whole purpose: it subscribes this computation to receipt news, so a
    // row gets a new standing even when the draft itself has not changed.
    checks.news.value
    return new Map(rows.value.map((row) => [row.student_uid, standingOf(row, books)]))
  })
  // Peeks, so code that asks for one student's standing does not subscribe to the whole map.
  const standing = (uid: string) => standings.peek().get(uid)

  const sending = createSending({ handOver, checks, history })
  /** Why some scores are only in the draft. */
  const stuck = signal('')
  // Sends what is kept in the draft. The outcome replaces `stuck` each time, so an empty one takes
  // an earlier notice away.
  const send = () => {
    void sending.drain(book.kept.peek()).then((trouble) => {
      stuck.value = trouble
    })
  }
  const scoring = createScoring({ hub, life, handOver, place, standing })
  const working = { life, book, scoring, pupils, standing, mayRecord, send, say, hush }
  const entry = createEntry({ ...working, hub })
  const heat = createHeat(working)

  let running: (() => { foreignScope?: true } | null) | undefined
  // Until the stopwatch has connected, the answer comes from `mayHoldTiming`. Afterwards the
  // stopwatch decides, and a timing marked `foreignScope` does not count as open here.
  const isOpen = () => {
    const timing = running?.()
    return running ? !!timing && !timing.foreignScope : mayHoldTiming(env)
  }
  const timingOpen = signal(mayHoldTiming(env))
  const stopwatch: StopwatchLink = {
    isOpen,
    wanted: computed(() => book.item.value.preset.timing === true || timingOpen.value),
    connect(read) {
      running = read
      stopwatch.changed()
    },
    // Counts a timing with `foreignScope` too, unlike `isOpen`, so the stopwatch keeps its place
    // on the page for it.
    changed() {
      timingOpen.value = (running?.() ?? null) !== null
    },
  }

  // A test without rows is settled, since `every` holds for an empty list.
  const settled = (test: ClassTest) =>
    test.rows.every(({ operations }) => operations.every((one) => isSettled(one, books)))
  // The list starts open when nobody is selected and the item is not timed. `opened` below applies
  // the same rule whenever `settings` calls it.
  const listOpen = signal(!book.test.peek().selected && !first.preset.timing)
  const settings = createSettings({
    ...{ drafts, scope, book, memory, entry, mayRecord, say },
    inLesson: context !== undefined,
    stopwatchOpen: isOpen,
    allSettled: settled,
    // Looks at the rows after the drain, so scores added while waiting count too. It judges `kept`
    // itself because `standings` covers only the test on the screen.
    async allSent(kept) {
      await sending.drain(kept)
      return kept.now.peek().rows.every((row) => !standingOf(row, books).unsent)
    },
    // In a lesson the next test starts afresh on the lesson's date; elsewhere `nextTest` derives
    // it from the present one, with a newly drawn id.
    following: (test) =>
      context
        ? fresh()
        : nextTest(test, { today: hub.localDate(), id: fresh().sessionId, dayOf: hub.localDate }),
    opened() {
      listOpen.value = !book.test.peek().selected && !book.item.peek().preset.timing
    },
  })
  const recovery = createRecovery({
    ...{ hub, life, handOver, checks, mayRecord, say },
    // A function rather than a value, so recovery gets the draft kept at the moment it asks.
    kept: () => book.kept.peek(),
    isBooked: (operation) => verdictFor(operation, books) === 'committed',
  })
  const withdrawing = createWithdrawing({
    ...{ env, hub, life, place, history, say },
    find: (qid) => findScore({ env, drafts, book, scope }, qid),
  })

  /** What an earlier visit has left, and what the teacher should do about it. */
  const found = computed((): Message | undefined => {
    // At most one message, in this order: a test from another day, a draft that could not be read,
    // a changed roster. Without rows or laps the first and the last are left out, as there is
    // nothing to check.
    const test = book.test.value
    const { rosterChanged = false } = book.found.value ?? {}
    const kept = test.rows.length + test.laps.length > 0
    const isOld = !context && kept && test.date !== today.value && !beganToday(test)
    if (isOld) {
      const action = { label: '开始新一次测试', press: () => void settings.startNewTest() }
      return { tone: 'warn', text: `这是 ${test.date} 的测试，新成绩会记在那一天`, action }
    }
    if (book.kept.value.movedAside) {
      return { tone: 'warn', text: '手机里的旧测试草稿无法读取，原内容已保留' }
    }
    if (!rosterChanged || !kept) return undefined
    // With rows for three students of whom two are still listed, `gone` is 1 and the text says
    // that one is missing from the roster but the score is still sent.
    const gone = test.rows.filter(({ student_uid }) => !pupils.some(({ uid }) => uid === student_uid)).length
    const left = gone > 0 ? `；${gone} 人已不在名单，成绩照常发到电脑` : ''
    return { tone: 'warn', text: `名单已变化，仍在名单里的学生的成绩已保留，请核对${left}` }
  })

  watchClass({ page: env.page, hub, life }, place, {
    // True means the new configuration leaves this page valid. A lesson is resolved again from the
    // page's own address; if that fails, recording is blocked before false is returned.
    read(config) {
      if (
        !context ||
        resolveLesson(config, env.page.address().search, { ...place, date: hub.localDate() }).ok
      ) {
        return true
      }
      stale.value = '本节课已调整，原草稿保留。请回今日课重新选择。'
      return false
    },
    // True only if nothing here is the teacher's doing: no content, nobody selected, no open
    // timing, no message in `found`, and item and date as they were at the start. Anything new
    // that a teacher can change belongs in this list.
    untouched: () =>
      isEmpty(book.test.peek()) &&
      !book.test.peek().selected &&
      !isOpen() &&
      !found.peek() &&
      !isCustom(book.item.peek()) &&
      book.item.peek().name === first.name &&
      book.test.peek().date === (context?.date ?? hub.localDate()),
    stale(why) {
      stale.value =
        why === 'computer'
          ? '教师账号或电脑连接已变化，请刷新后重新核对名单'
          : '电脑名单已更新；当前输入和草稿已保留，请刷新名单核对后再提交新成绩'
    },
  })
  // Runs once at construction and again with each receipt news, since an answer may complete a
  // withdrawal. Without the read, news alone would not start it.
  effect(() => {
    checks.news.value
    if (life.holds()) withdrawing.settle()
  })

  /** The teacher is back, perhaps on another day, and what could not be handed over may go now. */
  const comeBack = () => {
    // Set before the early return, so that `found` knows the new day even when the lesson no
    // longer holds.
    today.value = hub.localDate()
    if (!lessonHolds() || !life.holds()) return
    history.reread()
    send()
    const test = book.test.peek()
    // An empty test left from an earlier day is replaced by one of today, but the selected student
    // stays selected.
    if (!context && isEmpty(test) && !beganToday(test)) book.change({ ...fresh(), selected: test.selected })
  }
  env.page.on('visibilitychange', () => {
    // `comeBack` runs only if `life.wait` resolves; a rejection is dropped, and the next return to
    // the page tries again.
    if (env.page.visible()) life.wait(Promise.resolve()).then(comeBack, () => undefined)
  })
  send()
  takeOverTimes({ env, classId, book, entry, heat, settings, say })
  // Tidying other drafts uses a sending whose history discards entries, so they do not turn up in
  // this class's history. `isOnScreen` asks for the current id on each call because the draft may
  // have changed meanwhile. A failure to tidy is ignored.
  env.clock.after(TIDY_MS, () => {
    void recovery.resume()
    const quietly = createSending({ handOver, checks, history: { add: () => undefined } })
    const isOnScreen = (id: string) => id === book.kept.peek().id
    tidyTests(
      { env, drafts, life, scope, sending: quietly, dayOf: hub.localDate, isSettled: settled },
      isOnScreen,
    ).catch(() => undefined)
  })

  return {
    ...{ place, pupils, lesson, standings, blocked, listOpen, entry, heat, settings, recovery },
    ...{ history, withdrawing, stopwatch, destination, lessonScope, mayRecord, say },
    exits: createExits({ env, hub, lesson, book, entry, mayRecord, stopwatchOpen: isOpen, say, forward }),
    news: checks.news,
    isKept: () => life.holds() && book.kept.peek().trouble.peek() === '',
    reasonOf: ({ qid }) => hub.receipt(qid)?.reason ?? '',
    item: book.item,
    test: book.test,
    message,
    notice: computed((): Message | undefined => {
      // The block comes first, with a reload as its remedy, then unsent scores with a retry, and
      // last what an earlier visit left.
      if (blocked.value) return { tone: 'warn', text: blocked.value, action: reload }
      if (!stuck.value) return found.value
      const text = `成绩已保留，请重试保存：${stuck.value}`
      return { tone: 'warn', text, action: { label: '重试', press: send } }
    }),
  }
}

function scopeOf({ rosterClassId, peClassId, date, lessonIdentity }: LessonContext): string {
  // The parts go through JSON before encoding, so their borders stay distinct: `["a","b:c"]` and
  // `["a:b","c"]` give different scopes. The date is one of them, so the same lesson on another
  // day has its own draft.
  return `:lesson:${encodeURIComponent(JSON.stringify([rosterClassId, peClassId, date, lessonIdentity]))}`
}

/**
 * Sorted, so the same students in another order give the same ids. `map` has already made a new
 * array, which leaves the roster untouched.
 */
const idsOf = ({ roster }: Opened) => roster.students.map(studentKey).sort()
