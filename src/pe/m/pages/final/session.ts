import { computed, effect, type ReadonlySignal, signal, untracked } from '@preact/signals'
import type { Env } from '../../../../kit/env/env.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import type { ClassRoster } from '../../recording/class/roster.ts'
import { followDay } from '../../recording/day.ts'
import { createMessages, type Message, type Say } from '../../recording/messages.ts'
import type { PageLife } from '../../recording/page-life.ts'
import { createHandOver } from '../../recording/sending/hand-over.ts'
import { createReceiptChecks } from '../../recording/sending/receipt-checks.ts'
import { verdictOf } from '../../recording/sending/receipts.ts'
import type { StudentSort } from '../../score-entry/controls/entry-picker.ts'
import type { ScoreReadbackContext } from '../../score-entry/readback/merge.ts'
import type { TestTask } from '../../score-entry/test-task/rules.ts'
import { type ComputerRows, followComputerRows } from '../../score-page/computer-rows.ts'
import type { LeaveGuard } from '../../score-page/frame.tsx'
import { isTimingOf, type Timed } from '../../score-page/heat/timing-key.ts'
import type { LiveGradeProps } from '../../score-page/live-grade.tsx'
import { createSending } from '../../score-page/sending.ts'
import type { FormDrafts } from '../../shell/drafts/store.ts'
import { ownTiming, type StopwatchState } from '../../timing/stopwatch/record.ts'
import { createEntry, type Entry } from './entry/entry.ts'
import { followLiveGrade } from './entry/live-grade.ts'
import { createHeat, type Heat, isTimed } from './run/heat.ts'
import { PAIR_CHANGED } from './words.ts'
import { type Book, type Chosen, openBook, timedOf } from './work/book.ts'
import { type Choice, createChoice } from './work/choice.ts'
import type { Exam } from './work/exams.ts'
import { followNotice, leaveGuard } from './work/guard.ts'
import { followLeftWork } from './work/left-work.ts'
import { setOutdatedAside } from './work/outdated.ts'
import { type Pupil, pupilsOf, sortPupils } from './work/pupils.ts'
import { followStandings, type Standing, unmirroredOf, waitingOf } from './work/standings.ts'
import { createSubmissions, type Submissions } from './work/submissions.ts'
import { tidySheets } from './work/tidy.ts'
import { voidByName } from './work/voiding.ts'
import { openVoids } from './work/voids.ts'
import { notePlace } from './work-place.ts'

/** One class going through the computer's exams. Signals are what the screen shows, functions what a tap does. */
export interface FinalSession {
  readonly roster: ClassRoster
  readonly exams: readonly Exam[]
  readonly book: Book
  /** The day of the open sheet where that is not today; else empty. */
  readonly otherDay: ReadonlySignal<string>
  readonly sort: ReadonlySignal<StudentSort>
  /** In the order of `sort`. */
  readonly pupils: ReadonlySignal<readonly Pupil[]>
  readonly standings: ReadonlySignal<ReadonlyMap<string, Standing>>
  readonly computer: ComputerRows
  /** Changes whenever the computer is known to hold something else than before. */
  readonly booked: ReadonlySignal<string>
  readonly liveGrade: ReadonlySignal<LiveGradeProps | undefined>
  /** What was just done or refused; it goes by itself. */
  readonly message: ReadonlySignal<Message | undefined>
  /** What holds until the teacher does something about it. */
  readonly notice: ReadonlySignal<Message | undefined>
  /** Nothing can be added to the open sheet; the notice says why. */
  readonly stopped: ReadonlySignal<boolean>
  /** Another item with times or a typed result that nobody has handed in. */
  readonly leftElsewhere: ReadonlySignal<Chosen | undefined>
  readonly choice: Choice
  readonly entry: Entry
  readonly heat: Heat
  readonly submissions: Submissions
  readonly guard: LeaveGuard
  /** What the page's own timing is for. */
  readonly timed: ReadonlySignal<Timed>
  /** That is under way. Other timings hold nothing up here. */
  isTiming(): boolean
  /** Ask it before everything that a tap changes; it says why not. */
  mayRecord(): boolean
  /** Something is typed, measured or on its way. */
  hasDraft(): boolean
  voidByName(name: string): Promise<void>
  say: Say
}

export interface SessionProps {
  session: FinalSession
}

interface Deps {
  env: Pick<Env, 'local' | 'session' | 'clock' | 'page' | 'random'>
  hub: MHub
  drafts: FormDrafts
  life: PageLife
  roster: ClassRoster
  task: TestTask | undefined
  exams: readonly Exam[]
  first: Chosen
  /** That the teacher had set before the page opened anew; else empty. */
  date: string
  /** The timing that the phone's stopwatch holds. */
  timing(): StopwatchState | null
}

const SAID_MS = 6000
/** After the page is usable. */
const TIDY_MS = 3000

export function createSession(deps: Deps): FinalSession {
  const { env, hub, drafts, life, roster, task, exams, first, date, timing } = deps
  const { config } = life
  const { formScope: scope, destination } = life.binding
  const classKey = roster.key
  const listed = pupilsOf(roster.students, hub.displayName)
  const sort = signal<StudentSort>('number')
  const pupils = computed(() => sortPupils(listed, sort.value))

  const { message, say, hush } = createMessages(env.clock, SAID_MS)
  const handOver = createHandOver(env, { hub, life })
  const today = signal(hub.localDate())
  const book = openBook(
    { env, drafts, handOver, scope, classKey, exams, task, pupils, today, say },
    first,
    date,
  )
  const checks = createReceiptChecks(env, { hub, life }, () => [
    ...waitingOf(standings.peek()),
    ...voids.open(),
  ])
  const { news } = checks
  const computer = followComputerRows(computed(() => scoreContext(life, roster, book.opened.value)))
  const standings = followStandings({ hub, destination, book, pupils, computer, news })
  const voids = openVoids({
    env,
    hub,
    drafts,
    handOver,
    scope,
    classKey,
    className: roster.className,
    book,
    news,
  })
  const sending = createSending({ handOver, checks })
  const isBooked = (qid: string) =>
    verdictOf({ qid, type: 'final', destination }, hub.receipt(qid)) === 'committed'
  const submissions = createSubmissions({
    env,
    config,
    roster,
    task,
    book,
    handOver,
    isBooked,
    sending,
    voids,
    say,
  })

  const timed = computed(() => timedOf({ roster, task }, book.opened.value))
  // An item that has lost its stopwatch since has nothing to end the timing with.
  const isTiming = () =>
    isTimed(book.item.value) && isTimingOf(timed.value, ownTiming(timing()), env.page.address())
  const hasUnsettledRun = () => isTiming() || book.sheet.peek().laps.length > 0
  const mayRecord = () => {
    const holds = life.holds()
    const { outdated } = book.opened.peek()
    if (life.ended.peek()) say('bad', PAIR_CHANGED)
    else if (outdated) say('bad', '原任务草稿版本已变化，成绩保留在手机里待电脑核对')
    return holds && !outdated
  }
  const entry = createEntry({
    hub,
    life,
    book,
    submissions,
    sort,
    pupils,
    mayRecord,
    hasUnsettledRun,
    isGiven: handOver.has,
    say,
  })
  const goOn = () => {
    hush()
    void submissions.send()
  }

  const leftWork = followLeftWork({ env, life, exams, book, pupils: listed })

  effect(() => {
    const [exam, item, date] = [book.exam.value, book.item.value, book.chosenDate.value]
    notePlace(env, { examId: exam.id, itemName: item.name, date, isNew: false })
  })
  followDay({ clock: env.clock, page: env.page, life }, (now) => {
    today.value = now
  })
  // The sheet may also be emptied later than that, or its timing be dropped.
  effect(() => {
    if (book.isOfEarlierDay.value && !isTiming()) untracked(book.turnToToday)
  })
  goOn()
  news.subscribe(() => {
    if (life.holds()) voids.settle()
  })
  env.clock.after(
    TIDY_MS,
    () => void tidySheets({ env, life, book, submissions, isBooked }).catch(() => undefined),
  )

  return {
    roster,
    exams,
    book,
    otherDay: computed(() => (book.sheet.value.date === today.value ? '' : book.sheet.value.date)),
    sort,
    pupils,
    standings,
    computer,
    booked: computed(() => [...unmirroredOf(standings.value), voids.done.value || ''].join('')),
    liveGrade: followLiveGrade({
      clock: env.clock,
      item: book.item,
      entry,
      standings,
      classSize: listed.length,
    }),
    message,
    notice: followNotice({
      life,
      book,
      submissions,
      voids,
      setOutdatedAside: () => void setOutdatedAside({ hub, life, book, pupils: listed, isTiming, say }),
      reload: () => env.page.reload(),
    }),
    stopped: computed(() => life.ended.value !== '' || book.opened.value.outdated !== undefined),
    leftElsewhere: leftWork.elsewhere,
    choice: createChoice({
      life,
      book,
      isTiming,
      mayRecord,
      opened(left) {
        leftWork.look(left)
        goOn()
      },
      say,
    }),
    entry,
    heat: createHeat({ book, pupils: listed, standings, entry, mayRecord, isTiming, say }),
    submissions,
    guard: leaveGuard({
      life,
      book,
      entry,
      submissions,
      hasUnsettledRun,
      timing: () => (isTiming() ? timing() : null),
    }),
    timed,
    isTiming,
    mayRecord,
    hasDraft: () => hasUnsettledRun() || book.sheet.peek().pending.length > 0 || entry.text.peek() !== '',
    voidByName: (name) =>
      voidByName({ hub, life, handOver, book, pupils: listed, standings, submissions, voids, say }, name),
    say,
  }
}

function scoreContext(
  { config, ended }: PageLife,
  roster: ClassRoster,
  { exam, item }: Chosen,
): ScoreReadbackContext {
  return {
    domain: 'final',
    classId: roster.classId,
    batchId: exam.id,
    project: item.name,
    projectLabel: item.name,
    unit: item.unit,
    students: ended.value ? [] : roster.students,
    owner: config.owner ?? null,
    local: ended.value !== '' || config.__local === true,
  }
}
