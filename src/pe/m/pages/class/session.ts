import { computed, effect, type ReadonlySignal, type Signal, signal } from '@preact/signals'
import type { Env } from '../../../../kit/env/env.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import type { ClassOpening } from '../../recording/class-opening.ts'
import { studentKey } from '../../recording/class-roster.ts'
import { createHandOver } from '../../recording/hand-over.ts'
import { createMessages, type Message, type Say } from '../../recording/messages.ts'
import type { PageLife } from '../../recording/page-life.ts'
import type { FormDrafts } from '../../shell/drafts/store.ts'
import type { LessonContext, LessonResolution } from '../../shell/lessons/resolution.ts'
import { mayHoldTiming } from '../../timing/stopwatch/open-timing.ts'
import { HANDOFF_KEY } from '../../timing/timer/handoff.ts'
import { createEntry, type Entry } from './entry/entry.ts'
import { createScoring } from './entry/scoring.ts'
import type { ExitDeps } from './exits.ts'
import { openHistory, type PhoneHistory } from './history/phone-history.ts'
import { lateRecovery, lateWithdrawing } from './late-changes.ts'
import type { Recovery } from './records/recovery.ts'
import { followScores } from './records/scores.ts'
import { createSending } from './records/sending.ts'
import type { RowStanding } from './records/standing.ts'
import type { Withdrawing } from './records/withdrawing.ts'
import { createHeat, type Heat } from './run/heat.ts'
import { linkStopwatch, type StopwatchLink } from './run/stopwatch-link.ts'
import { openBook, type TestBook } from './test/book.ts'
import { type ClassScoreOperation, type ClassTest, freshTest, type Pupil } from './test/class-test.ts'
import { beganAt, isEmpty } from './test/draft.ts'
import { guardTests } from './test/guard.ts'
import { createItemMemory } from './test/item-memory.ts'
import { isCustom } from './test/items.ts'
import { noticeOf } from './test/left-behind.ts'
import { pupilsOf } from './test/pupils.ts'
import { createSettings, type Settings } from './test/settings.ts'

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
  /** Why some scores could not leave the test; empty while nothing holds them up. */
  readonly stuck: ReadonlySignal<string>
  /** Why nothing can be added any more; empty while it can. */
  readonly blocked: ReadonlySignal<string>
  readonly listOpen: Signal<boolean>
  readonly entry: Entry
  readonly heat: Heat
  readonly settings: Settings
  readonly recovery: Recovery
  readonly history: PhoneHistory
  readonly withdrawing: Withdrawing
  /** What the ways to other pages start from. */
  readonly exits: ExitDeps
  readonly stopwatch: StopwatchLink
  /** Changes whenever a stored receipt may have changed. */
  readonly news: ReadonlySignal<number>
  /** Where records go. */
  readonly destination: string
  /** Part of the stopwatch's key that tells lessons apart. */
  readonly lessonScope: string
  mayRecord(): boolean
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
  /** Told of an address before it is opened. */
  forward(address: string): void
}

/** After the page is usable. */
const TIDY_MS = 3000
const SAID_MS = 6000

export function createSession({ env, hub, drafts, life, opened, forward }: Deps): ClassTestSession {
  const { roster, peClassId, lesson } = opened
  const { className, classId, key } = roster
  const place = { className, classId, peClassId }
  const pupils = pupilsOf(roster.students)
  const context = lesson.ok ? lesson.context : undefined
  const lessonScope = context ? scopeOf(context) : ''
  const { formScope: scope, destination } = life.binding
  const reload = { label: '刷新', press: () => env.page.reload() }

  const { message, say: keepSaying, hush } = createMessages(env.clock)
  const say: Say = (tone, text, more) =>
    keepSaying(tone, text, more?.action ? more : { ms: SAID_MS, ...more })
  const today = signal(hub.localDate())
  const isToday = (test: ClassTest) => hub.localDate(beganAt(test)) === today.peek()

  const handOver = createHandOver(env, { hub, life })
  const fresh = () => freshTest(context?.date ?? hub.localDate(), handOver.number().qid)
  const isOver = (test: ClassTest) => !context && isEmpty(test) && !isToday(test)
  const memory = createItemMemory(env.local, key, hub.localDate)
  const first = memory.recall()
  const book = openBook(
    { env, drafts, say, reload: reload.press, fresh, isOver },
    { id: { class: `class:${key}`, lesson: lessonScope }, scope, ids: idsOf(opened) },
    first,
  )
  const history = openHistory(env, drafts, { id: key || '未选择班级', scope })
  const scores = followScores({ env, hub, life, book, history })
  const { checks, standings, standing } = scores
  const stopwatch = linkStopwatch(mayHoldTiming(env))
  const found = computed(() => {
    const isOld = !context && book.test.value.date !== today.value && !isToday(book.test.value)
    const { movedAside } = book.kept.value
    const { rosterChanged = false } = book.found.value ?? {}
    const startNew = () => void settings.startNewTest()
    return noticeOf({ test: book.test.value, pupils, isOld, movedAside, rosterChanged, startNew })
  })
  const untouched = () => {
    const [test, item] = [book.test.peek(), book.item.peek()]
    const plain = item.name === first.name && !isCustom(item) && test.date === fresh().date
    return plain && isEmpty(test) && !test.selected && !found.peek() && !stopwatch.isOpen()
  }
  const guard = guardTests({ page: env.page, hub, life, place, lesson: context, untouched })
  const { blocked, mayRecord } = guard

  const sending = createSending({ handOver, checks, history })
  const stuck = signal('')
  const send = () => {
    void sending.drain(book.kept.peek()).then((trouble) => {
      stuck.value = trouble
    })
  }
  const scoring = createScoring({ hub, life, handOver, place, standing })
  const working = { life, book, scoring, pupils, standing, mayRecord, send, say, hush }
  const entry = createEntry({ ...working, hub })
  const heat = createHeat(working)

  const needsList = () => !book.test.peek().selected && !book.item.peek().preset.timing
  const listOpen = signal(needsList())
  const settings = createSettings({
    ...{ drafts, scope, book, memory, entry, mayRecord, say },
    inLesson: context !== undefined,
    stopwatchOpen: stopwatch.isOpen,
    isDone: scores.isDone,
    async allSent(kept) {
      await sending.drain(kept)
      return !scores.hasUnsent(kept.now.peek())
    },
    following: (test) => (context || !isToday(test) ? fresh() : { ...fresh(), date: test.date }),
    opened() {
      listOpen.value = needsList()
    },
  })
  const recovery = lateRecovery({
    ...{ hub, life, handOver, checks, mayRecord, say },
    kept: () => book.kept.peek(),
    isBooked: scores.isBooked,
  })
  const withdrawing = lateWithdrawing({
    ...{ env, hub, life, place, history, say },
    tests: { env, drafts, book, scope },
  })
  const exits: ExitDeps = {
    ...{ env, hub, lesson, book, entry, mayRecord, say, forward },
    stopwatchOpen: stopwatch.isOpen,
  }

  effect(() => {
    checks.news.value
    if (life.holds()) withdrawing.settle()
  })
  /** The teacher is back, perhaps on another day, and what could not be handed over may go now. */
  const comeBack = () => {
    today.value = hub.localDate()
    send()
    const test = book.test.peek()
    if (isOver(test) && mayRecord()) book.change({ ...fresh(), selected: test.selected })
  }
  env.page.on('visibilitychange', () => {
    if (env.page.visible()) life.wait(Promise.resolve()).then(comeBack, () => undefined)
  })

  const takeOver = async () => {
    const { takeOverTimes } = await import('./run/timer-takeover.ts')
    takeOverTimes({ env, classId, book, entry, heat, settings, say })
  }
  const tidyUp = async () => {
    const { tidyTests } = await import('./test/tidy.ts')
    const quietly = createSending({ handOver, checks, history: { add: () => undefined } })
    const isOnScreen = (id: string) => id === book.kept.peek().id
    const { isDone } = scores
    await tidyTests({ env, drafts, life, scope, sending: quietly, dayOf: hub.localDate, isDone }, isOnScreen)
  }
  send()
  if (env.session.get(HANDOFF_KEY) !== null) void takeOver()
  env.clock.after(TIDY_MS, () => {
    void recovery.resume()
    tidyUp().catch(() => undefined)
  })

  return {
    ...{ place, pupils, lesson, lessonScope, destination, standings, stuck, listOpen, message, say },
    ...{ entry, heat, settings, recovery, history, withdrawing, exits, stopwatch, blocked, mayRecord },
    item: book.item,
    test: book.test,
    news: checks.news,
    isKept: () => life.holds() && book.kept.peek().trouble.peek() === '',
    reasonOf: ({ qid }) => hub.receipt(qid)?.reason ?? '',
    notice: computed((): Message | undefined => {
      if (blocked.value) return { tone: 'warn', text: blocked.value, action: reload }
      if (!stuck.value) return found.value
      const text = `成绩已保留，请重试保存：${stuck.value}`
      return { tone: 'warn', text, action: { label: '重试', press: send } }
    }),
  }
}

function scopeOf({ rosterClassId, peClassId, date, lessonIdentity }: LessonContext): string {
  return `:lesson:${encodeURIComponent(JSON.stringify([rosterClassId, peClassId, date, lessonIdentity]))}`
}

const idsOf = ({ roster }: Opened) => roster.students.map(studentKey).sort()
