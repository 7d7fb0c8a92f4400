import { computed, effect, type ReadonlySignal, signal } from '@preact/signals'
import type { Env } from '../../../../kit/env/env.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import type { ClassOpening } from '../../recording/class-opening.ts'
import { watchClass } from '../../recording/class-watch.ts'
import { openDraft, putAside } from '../../recording/drafted-state.ts'
import { createHandOver } from '../../recording/hand-over.ts'
import { createMessages, type Message } from '../../recording/messages.ts'
import type { PageLife } from '../../recording/page-life.ts'
import { createReceiptChecks } from '../../recording/receipt-checks.ts'
import type { FormDrafts } from '../../shell/drafts/store.ts'
import { type EarlierCalls, followEarlierCalls } from './earlier/calls.ts'
import { createLeaveClosing, type LeaveClosing } from './leave/closing.ts'
import { createLeaveLedger } from './leave/ledger.ts'
import { createPageLesson, type PageLesson } from './lesson/lesson.ts'
import { type ConfirmedCall, readConfirmed } from './lesson/record.ts'
import { createMarking, type Marking } from './marking/marking.ts'
import { type Marks, NO_MARKS, type Pupil, pupilOf } from './marking/marks.ts'
import {
  draftIdOf,
  draftOf,
  noticeOf,
  type Restored,
  type RollCall,
  restore,
  unsentNotice,
} from './records/draft.ts'
import { identityFault, logEntry, rollCallMessage, type SentRollCall } from './records/message.ts'
import { createSending } from './records/sending.ts'
import { type Phase, standing } from './records/standing.ts'

/** One class being called. Signals are what the screen shows, functions what a tap does. */
export interface RollCallSession extends Marking {
  readonly pupils: readonly Pupil[]
  readonly marks: ReadonlySignal<Marks>
  readonly date: ReadonlySignal<string>
  readonly phase: ReadonlySignal<Phase>
  readonly busy: ReadonlySignal<boolean>
  /** The main button has nothing to do. */
  readonly closed: ReadonlySignal<boolean>
  /** What the teacher should know; it stands above the main button. */
  readonly message: ReadonlySignal<Message | undefined>
  /** What came of an earlier visit. */
  readonly notice: ReadonlySignal<string>
  readonly place: { className: string; classId: string; peClassId: string }
  readonly lesson: PageLesson
  /** The lesson's roll call, once the computer has it in its books. */
  readonly confirmed: ReadonlySignal<ConfirmedCall | undefined>
  /** Missing on a lesson's page: a lesson has one roll call. */
  readonly earlier: EarlierCalls | undefined
  readonly leaves: LeaveClosing
  /** Changes when the lists of the week may have changed. */
  readonly news: ReadonlySignal<number>
  /** The main button. */
  submit(): void
  /** Puts a roll call aside that an earlier version of the page left behind. */
  dropLegacy(): void
}

export interface SessionDeps {
  env: Pick<Env, 'local' | 'clock' | 'page' | 'random'>
  hub: MHub
  drafts: FormDrafts
  life: PageLife
  opened: Extract<ClassOpening<{ state: string; peClassId: string }>, { state: 'open' }>
  /** Told of each address that the page is about to open. */
  forward(address: string): void
}

/** A tap that was meant for what the button said a moment ago must not send the next roll call. */
const REST_MS = 1000
const TIDY_MS = 1500

const OTHER_COMPUTER = '教师账号或电脑连接已变化，请刷新后重新核对名单'

export function createSession({ env, hub, drafts, life, opened, forward }: SessionDeps): RollCallSession {
  const { roster, peClassId } = opened
  const { className, classId, key } = roster
  const place = { className, classId, peClassId }
  const pupils = roster.students.map((student) => pupilOf(student, className))
  const { message, say, hush } = createMessages(env.clock)
  const reload = { label: '刷新', press: () => env.page.reload() }
  const lesson = createPageLesson({
    ...{ page: env.page, hub, life, place, say, forward },
    opened: opened.lesson,
  })
  const { context } = lesson
  /** Opened for a lesson that does not take place as it did. */
  const lostLesson = !opened.lesson.ok && !opened.lesson.absent

  const draft = { kind: 'rollcall', id: draftIdOf(key, context), scope: life.binding.formScope }
  const fresh = (): RollCall => ({
    date: context?.date ?? hub.localDate(),
    marks: NO_MARKS,
    submission: null,
  })
  let found: Restored | undefined
  const work = openDraft<RollCall>(env, drafts, {
    ...draft,
    fresh: fresh(),
    read(stored) {
      found = restore(stored, pupils)
      return found?.call
    },
    write: (call) => draftOf(call, pupils),
  })
  const notice = signal(noticeOf(found, work.movedAside, hub.localDate()))
  const legacy = signal(found?.legacy === true)
  const confirmed = signal<ConfirmedCall | undefined>(context && readConfirmed(env, hub, context))
  const stale = signal('')
  let freshSince = Number.NEGATIVE_INFINITY
  let lastSeen = hub.localDate()

  const handOver = createHandOver(env, { hub, life })
  const ledger = createLeaveLedger(env, hub)
  const checks = createReceiptChecks(env, { hub, life }, () => [
    ...sending.open(),
    ...(earlier?.open() ?? []),
    ...leaves.open(),
  ])
  const sending = createSending({
    ...{ env, hub, life, work, handOver, checks, ledger, say, fresh },
    lesson: context,
    booked() {
      freshSince = env.clock.monotonic()
      notice.value = ''
      if (context) confirmed.value = readConfirmed(env, hub, context)
    },
  })
  const earlier = context
    ? undefined
    : followEarlierCalls({
        ...{ env, drafts, life, handOver, ledger },
        id: draft.id,
        verdict: sending.verdict,
      })
  const leaves = createLeaveClosing({
    ...{ hub, life, ledger, handOver, checks, roster, say },
    busy: () => sending.busy.peek(),
  })

  const phase = computed((): Phase => {
    checks.news.value
    const { submission } = work.now.value
    if (confirmed.value) return 'confirmed'
    if (legacy.value) return 'legacy'
    if (!submission) return 'marking'
    return handOver.has(submission) ? sending.verdict(submission) : 'unsent'
  })
  const blocked = computed(() => life.ended.value || stale.value)
  const { change, ...marking } = createMarking({
    ...{ clock: env.clock, hub, work, say, hush, reload },
    lessonDate: context?.date,
    open: () => phase.peek() === 'marking' && !lostLesson && !blocked.peek() && life.holds(),
  })

  /** Why the roll call cannot be sent as it stands; empty when it can. */
  const refusal = (): string => {
    const { date } = work.now.peek()
    const now = lesson.check()
    if (context && !now.ok) return `${now.reason}；点名草稿已保留，请回今日课重新选择`
    if (context && date !== context.date) return '本节课日期或身份未通过核对，请回今日课重新进入'
    if (JSON.stringify(hub.submissionBinding()) !== JSON.stringify(life.binding)) return OTHER_COMPUTER
    if (date > hub.localDate()) return `未到上课日（${date}）不能点名，请先把日期改回今天或过去`
    return identityFault(pupils)
  }
  const numbered = (): SentRollCall => {
    const { date, marks } = work.now.peek()
    const call = { date, ...place, pupils, marks }
    const number = handOver.number()
    return {
      ...number,
      payload: rollCallMessage(call, number.qid),
      meta: logEntry(call),
      notEnqueued: false,
    }
  }

  /** Keeps following the roll call that was sent, and takes the next one. */
  const callAgain = () => {
    const { submission } = work.now.peek()
    if (!submission || !earlier || !life.holds()) return
    if (!earlier.take(submission) || !work.finish(fresh())) {
      say('bad', '手机存储不可用，暂时不能再点名；这次点名还在')
      return
    }
    notice.value = ''
    hush()
  }
  /** What the teacher returns to on another day is that day's roll call, whatever became of the last one. */
  const turnPage = () => {
    if (context || !life.holds()) return
    const { date, marks, submission } = work.now.peek()
    const [before, today] = [lastSeen, hub.localDate()]
    lastSeen = today
    if (submission) {
      if (hub.localDate(submission.at) !== today) callAgain()
    } else if (before !== today && date !== today && phase.peek() === 'marking') {
      if (marks.size === 0 && date === before) work.finish(fresh())
      else notice.value = unsentNotice(date)
    }
  }
  /** What can wait until the page stands. */
  const tidyUp = async () => {
    if (!life.holds()) return
    leaves.resume()
    checks.ask().catch(() => undefined)
    const { tidyCalls } = await import('./records/tidy.ts')
    if (!life.holds()) return
    tidyCalls({ env, drafts, handOver, ledger, verdict: sending.verdict }, draft, hub.localDate())
  }

  effect(() => {
    checks.news.value
    if (!sending.busy.value) sending.settle()
    earlier?.settle()
    leaves.paint()
  })
  env.page.on('visibilitychange', () => {
    if (env.page.visible()) life.wait(Promise.resolve()).then(turnPage, () => undefined)
  })
  watchClass({ page: env.page, hub, life }, place, {
    read(config) {
      const now = lesson.check(config)
      if (!context || now.ok) return true
      say('warn', `${now.reason}；当前点名草稿已保留，请回今日课重新选择`)
      return false
    },
    untouched: () => {
      const { date, marks } = work.now.peek()
      const { panel, typed } = marking
      const quiet = !panel.peek() && !typed.peek() && !notice.peek() && !sending.busy.peek()
      return quiet && !legacy.peek() && marks.size === 0 && date === hub.localDate()
    },
    stale(why) {
      stale.value =
        why === 'computer'
          ? OTHER_COMPUTER
          : '电脑名单已更新；当前点名和草稿已保留，请刷新名单核对后再提交新点名'
    },
  })
  turnPage()
  void sending.send()
  env.clock.after(TIDY_MS, () => tidyUp().catch(() => undefined))

  return {
    ...marking,
    ...{ pupils, place, phase, notice, lesson, confirmed, earlier, leaves },
    busy: sending.busy,
    news: checks.news,
    marks: computed(() => confirmed.value?.marks ?? work.now.value.marks),
    date: computed(() => work.now.value.date),
    message: computed(() => {
      checks.news.value
      const next = earlier && { label: '再点一次名', press: callAgain }
      const situation = { said: message.value, blocked: blocked.value, phase: phase.value }
      return standing({ ...situation, hub, reload, callAgain: next })
    }),
    closed: computed(() => {
      const over = phase.value === 'legacy' || phase.value === 'confirmed'
      return over || lostLesson || blocked.value !== ''
    }),

    chooseDate(date) {
      marking.chooseDate(date)
      if (work.now.peek().date === date) notice.value = ''
    },
    submit() {
      if (!life.holds() || sending.busy.peek() || env.clock.monotonic() - freshSince < REST_MS) return
      const now = phase.peek()
      if (now === 'unsent') void sending.send()
      else if (now === 'local') hush()
      else if (now !== 'marking') void sending.ask()
      else {
        const reason = refusal()
        if (reason) say('warn', reason)
        else if (change({ submission: numbered() })) void sending.send()
      }
    },
    dropLegacy() {
      if (!life.holds() || !legacy.peek()) return
      putAside(drafts, draft, drafts.read(draft.kind, draft.id, draft.scope), env.clock.now())
      if (!work.finish(fresh())) return
      legacy.value = false
      notice.value = ''
    },
  }
}
