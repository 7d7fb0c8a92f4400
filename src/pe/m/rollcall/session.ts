/*
 * Runs the roll call of one class from the first mark to the confirmed record. The draft in `work`
 * is the centre: taps reach it through `change`, which refuses unless the phase is 'marking', and
 * `phase` is computed from that draft, the confirmed record and what sending knows of the
 * submission. Submitting stores the numbered message in the draft first and sends it afterwards,
 * so a page opened later finds it there and sends the same one. With a lesson the date is fixed;
 * without one, sent calls can be passed to `earlier` and a new one begun.
 */
import { computed, effect, type ReadonlySignal, signal } from '@preact/signals'
import type { Env } from '../../../kit/env/env.ts'
import type { MHub } from '../hub/mhub-api.ts'
import type { ClassOpening } from '../recording/class-opening.ts'
import { watchClass } from '../recording/class-watch.ts'
import { CHANGED_ELSEWHERE, openDraft, putAside } from '../recording/drafted-state.ts'
import { createHandOver } from '../recording/hand-over.ts'
import type { PageLife } from '../recording/page-life.ts'
import { createReceiptChecks } from '../recording/receipt-checks.ts'
import { clearSettledDrafts } from '../recording/settled-drafts.ts'
import type { FormDrafts } from '../shell/form-drafts-store.ts'
import { type LessonResolution, resolveLesson } from '../shell/lesson-resolution.ts'
import { draftOf, noticeOf, type Restored, type RollCall, restore } from './draft.ts'
import { type EarlierCalls, followEarlierCalls } from './earlier-calls.ts'
import { createLeaveClosing, type LeaveClosing } from './leave-closing.ts'
import { createLeaveLedger } from './leave-ledger.ts'
import { type ConfirmedCall, readConfirmed } from './lesson-record.ts'
import { createLessonRoad, type LessonRoad } from './lesson-road.ts'
import {
  leaveMark,
  type Mark,
  type Marks,
  NO_MARKS,
  type Pupil,
  pupilOf,
  simpleMark,
  stateOf,
  withMark,
} from './marks.ts'
import { identityFault, logEntry, rollCallMessage, type SentRollCall } from './message.ts'
import { type LeaveWord, markFor } from './names.ts'
import { createMessages, type Message } from './say.ts'
import { createSending } from './sending.ts'
import { type Phase, standing } from './standing.ts'

type Opened = Extract<ClassOpening<{ state: string; peClassId: string }>, { state: 'open' }>

export interface LeavePanelAt {
  pupil: Pupil
  kind: '请假' | '见习'
  reason: string
  returnDate: string
}

/** One class being called. Signals are what the screen shows, functions what a tap does. */
export interface RollCallSession extends LessonRoad {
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
  /**
   * Replaced whenever the lesson is resolved again, before a submit or when the class watch reads
   * a config.
   */
  readonly lesson: ReadonlySignal<LessonResolution>
  /** The student who was just made present again. */
  readonly lit: ReadonlySignal<string>
  readonly panel: ReadonlySignal<LeavePanelAt | undefined>
  /**
   * Undefined when the page was opened for a lesson; such a call cannot be taken a second time.
   */
  readonly earlier: EarlierCalls | undefined
  readonly leaves: LeaveClosing
  /** Changes when the lists of the week may have changed. */
  readonly news: ReadonlySignal<number>
  tap(pupil: Pupil): void
  hold(pupil: Pupil): Promise<void>
  makePresent(pupil: Pupil): void
  /** The student was picked by a dictated or typed name, perhaps with a word on why they are away. */
  pick(pupil: Pupil, word: LeaveWord | undefined): void
  confirmLeave(kind: '请假' | '见习', reason: string, returnDate: string): void
  closePanel(): void
  reset(): void
  chooseDate(date: string): void
  /** The main button. */
  submit(): void
  /** Keeps following the roll call that was sent, and takes the next one. */
  callAgain(): void
  /** Puts a roll call aside that an earlier version of the page left behind. */
  dropLegacy(): void
}

interface Deps {
  env: Pick<Env, 'local' | 'clock' | 'page' | 'random'>
  hub: MHub
  drafts: FormDrafts
  life: PageLife
  opened: Opened
  forward(address: string): void
}

/** A tap that was meant for what the button said a moment ago must not send the next roll call. */
const REST_MS = 1000
const TIDY_MS = 1500
const LIT_MS = 900

export function createSession({ env, hub, drafts, life, opened, forward }: Deps): RollCallSession {
  const { roster, peClassId } = opened
  const { className, classId, key } = roster
  const pupils = roster.students.map((student) => pupilOf(student, className))
  const lesson = signal(opened.lesson)
  const context = opened.lesson.ok ? opened.lesson.context : undefined
  /** Opened for a lesson that does not take place as it did. */
  const lostLesson = !opened.lesson.ok && !opened.lesson.absent
  const classCallId = `rollcall:${key}`
  // A lesson gets a draft of its own, apart from the one draft that the class has without a
  // lesson.
  const id = context ? `${classCallId}:lesson:${context.date}:${context.lessonIdentity}` : classCallId
  // A function, because without a lesson the date must be the day on which the empty call is made,
  // not the day on which the page was opened.
  const fresh = (): RollCall => ({
    date: context?.date ?? hub.localDate(),
    marks: NO_MARKS,
    submission: null,
  })

  // Filled by `read` while `openDraft` runs. The notice and the legacy flag below are taken from
  // it, so they have to come after that call.
  let found: Restored | undefined
  const place = { kind: 'rollcall', id, scope: life.binding.formScope }
  const work = openDraft<RollCall>(env, drafts, {
    ...place,
    fresh: fresh(),
    read(stored) {
      found = restore(stored, pupils)
      // A roll call without a mark is none: it would only bring yesterday's date along.
      return found && (found.call.submission || found.call.marks.size > 0 ? found.call : fresh())
    },
    write: (call) => draftOf(call, pupils),
  })

  const { message, say, clear } = createMessages(env.clock)
  const notice = signal(noticeOf(found, work.movedAside, hub.localDate()))
  const legacy = signal(found?.legacy === true)
  const stale = signal('')
  const confirmed = signal<ConfirmedCall | undefined>(context && readConfirmed(env, hub, context))
  const panel = signal<LeavePanelAt | undefined>(undefined)
  const lit = signal('')
  // Minus infinity lets the first submit through, since the time passed since then is infinite.
  // After a booking at 5000, a tap at 5600 is 600 later and ignored, and one at 6000 counts again.
  let freshSince = Number.NEGATIVE_INFINITY

  const handOver = createHandOver(env, { hub, life })
  const ledger = createLeaveLedger(env, hub)
  // The list is given as a function because `openCall`, `earlier` and `leaves` are constants set
  // further down. Calling it before they are set would throw.
  const checks = createReceiptChecks(env, { hub, life }, () => [
    ...openCall(),
    ...(earlier?.open() ?? []),
    ...leaves.open(),
  ])
  const sending = createSending({
    ...{ env, hub, life, work, handOver, checks, ledger, say, fresh },
    lesson: context,
    // Starts the rest in which `submit` ignores taps, and closes what belonged to the marking. For
    // a lesson the record is read again; once there is one, `phase` becomes 'confirmed'.
    booked() {
      freshSince = env.clock.monotonic()
      notice.value = ''
      panel.value = undefined
      if (context) confirmed.value = readConfirmed(env, hub, context)
    },
  })
  const earlier = context
    ? undefined
    : followEarlierCalls({
        ...{ env, drafts, life, handOver, ledger },
        id: classCallId,
        verdict: sending.verdict,
      })
  const leaves = createLeaveClosing({
    ...{ hub, life, ledger, handOver, checks, roster, say },
    busy: () => sending.busy.peek(),
  })
  // The number of the current submission while it is out and still queued or received, otherwise
  // an empty list. It is one of the three sources that the receipt checks ask about.
  const openCall = () => {
    const { submission } = work.now.peek()
    const waits = submission && ['queued', 'received'].includes(sending.verdict(submission))
    return waits && sending.isOut(submission) ? [submission.qid] : []
  }

  // The order decides: a confirmed record outranks a legacy draft, and both outrank the draft's
  // own state. A submission that is not out is 'unsent'; for one that is, the verdict itself is
  // the phase. The bare read of `checks.news` makes this run again when the checks bring something
  // new.
  const phase = computed((): Phase => {
    checks.news.value
    const { submission } = work.now.value
    if (confirmed.value) return 'confirmed'
    if (legacy.value) return 'legacy'
    if (!submission) return 'marking'
    return sending.isOut(submission) ? sending.verdict(submission) : 'unsent'
  })
  // The text of what blocks the page, the end of its life before a stale class list. Empty means
  // that nothing does.
  const blocked = computed(() => life.ended.value || stale.value)
  const mayMark = () =>
    phase.peek() === 'marking' && !lostLesson && !sending.busy.peek() && !blocked.peek() && life.holds()

  // The way for marks, date and submission into the draft; true only when the draft took them.
  // Storing a submission ends the phase 'marking', so from then on every further change is refused
  // here. Callers must look at the result before they tell of success or send.
  const change = (next: Partial<RollCall>): boolean => {
    if (!mayMark()) return false
    clear()
    if (work.change({ ...work.now.peek(), ...next })) return true
    // When the draft was changed elsewhere the message offers a reload; after any other failure
    // the teacher is told to keep the page open.
    const elsewhere = work.trouble.peek() === CHANGED_ELSEWHERE
    if (elsewhere) say('bad', `点名${CHANGED_ELSEWHERE}`, { action: reload })
    else say('bad', '点名草稿保存失败，请勿关闭页面')
    return false
  }
  const set = (pupil: Pupil, mark?: Mark) =>
    change({ marks: withMark(work.now.peek().marks, pupil.key, mark) })
  const makePresent = (pupil: Pupil) => {
    if (!set(pupil)) return
    lit.value = pupil.key
    // The key is compared because a later student may be lit by then. With A lit at 0 and B at
    // 500, A's timer at 900 finds B and leaves it, and B goes out at 1400.
    env.clock.after(LIT_MS, () => {
      if (lit.peek() === pupil.key) lit.value = ''
    })
  }
  // Opens with what the student's mark already says. Without a given kind it stays at 见习 for a
  // student marked so and is 请假 for everyone else.
  const openPanel = (pupil: Pupil, kind?: '请假' | '见习') => {
    if (!mayMark()) return
    const mark = work.now.peek().marks.get(pupil.key)
    const { reason = '', returnDate = '' } = mark ?? {}
    panel.value = { pupil, kind: kind ?? (mark?.state === '见习' ? '见习' : '请假'), reason, returnDate }
  }
  const reload = { label: '刷新', press: () => env.page.reload() }

  const lessonNow = (): LessonResolution => {
    if (!context) return lesson.peek()
    const config = hub.cachedConfig()
    // A config that is absent, failed or local gives a refusal at once and is not used to resolve
    // the lesson.
    if (!config?.ok || config.__local) {
      return { ok: false, reason: '当前没有可核对的课表，请连接原电脑后重试' }
    }
    return resolveLesson(config, env.page.address().search, lessonScope())
  }
  // The date is asked anew at each call, so a page left open past midnight is checked against the
  // new day.
  const lessonScope = () => ({ classId, className, peClassId, date: hub.localDate() })

  /** Why the roll call cannot be sent as it stands; empty when it can. */
  const refusal = (): string => {
    const { date } = work.now.peek()
    if (context) {
      const now = lessonNow()
      lesson.value = now
      if (!now.ok) return `${now.reason}；点名草稿已保留，请回今日课重新选择`
      if (date !== context.date) return '本节课日期或身份未通过核对，请回今日课重新进入'
    }
    // The dates are compared as text, which follows the calendar only while both have the same
    // fixed-width form with the year first.
    if (date > hub.localDate()) return `未到上课日（${date}）不能点名，请先把日期改回今天或过去`
    return identityFault(pupils)
  }
  const number = (): SentRollCall => {
    const { date, marks } = work.now.peek()
    const call = { date, className, classId, peClassId, pupils, marks }
    // The number comes first because the payload carries its `qid`. Sending the stored submission
    // again does not pass through here, so it keeps that number.
    const numbered = handOver.number()
    return {
      ...numbered,
      payload: rollCallMessage(call, numbered.qid),
      meta: logEntry(call),
      notEnqueued: false,
    }
  }

  const queuedText = () => {
    const text = hub.queuedText('点名')
    // The added promise of sending by itself is left out in these two connection modes and in the
    // phase 'local'.
    const refused = ['auth', 'computer-account'].includes(hub.connection().mode)
    return phase.peek() === 'local' || refused ? text : `${text}；连上电脑后会自动发送`
  }

  const callAgain = () => {
    const { submission } = work.now.peek()
    if (!submission || !earlier || !life.holds()) return
    // `earlier` must take the submission before `finish` replaces the draft that holds it. If it
    // declines, the draft stays as it is.
    if (!earlier.take(submission) || !work.finish(fresh())) return
    notice.value = ''
    clear()
  }

  /** What the teacher returns to another day is today's roll call, whatever became of the last one. */
  const turnPage = () => {
    const { date, marks, submission } = work.now.peek()
    const today = hub.localDate()
    if (context || date === today || !life.holds()) return
    // A call sent yesterday is handed on and a new one begins. One sent today for yesterday's date
    // stays, and so do unsent marks of another day; an empty draft is merely replaced by one with
    // today's date.
    if (submission && hub.localDate(submission.at) !== today) callAgain()
    else if (!submission && marks.size === 0 && phase.peek() === 'marking') work.finish(fresh())
  }

  /** What can wait until the page stands. */
  const tidyUp = () => {
    if (!life.holds()) return
    leaves.resume()
    checks.ask().catch(() => undefined)
    // A draft counts as settled when its call is dated before today and its verdict is
    // 'committed'. The page's own draft is excepted. No pupils are needed to restore it, as only
    // the submission is looked at.
    clearSettledDrafts(env, drafts, { ...place, except: id }, (draft) => {
      const call = restore(draft, [])?.call.submission
      return !!call && call.payload.date < hub.localDate() && sending.verdict(call) === 'committed'
    })
  }

  effect(() => {
    checks.news.value
    // Reading `busy` as a value runs the effect again when sending stops, so settling that was
    // held back is made up for then.
    if (!sending.busy.value) sending.settle()
    earlier?.settle()
    leaves.paint()
  })
  env.page.on('visibilitychange', () => {
    // The wait goes through `life`, so a page that has ended rejects and is left alone instead of
    // being turned.
    if (env.page.visible()) life.wait(Promise.resolve()).then(turnPage, () => undefined)
  })
  watchClass(
    { page: env.page, hub, life },
    { className, classId, peClassId },
    {
      read(config) {
        if (!context) return true
        const now = resolveLesson(config, env.page.address().search, lessonScope())
        lesson.value = now
        if (!now.ok) say('warn', `${now.reason}；当前点名草稿已保留，请回今日课重新选择`)
        return now.ok
      },
      // True only while there is nothing to lose. One mark, an open panel, a standing notice, a
      // running send or a date other than today makes it false.
      untouched: () =>
        phase.peek() !== 'legacy' &&
        work.now.peek().marks.size === 0 &&
        !panel.peek() &&
        !notice.peek() &&
        !sending.busy.peek() &&
        work.now.peek().date === hub.localDate(),
      // Setting `stale` fills `blocked`, which stops marking and closes the main button, while the
      // draft stays untouched.
      stale(why) {
        stale.value =
          why === 'computer'
            ? '教师账号或电脑连接已变化，请刷新后重新核对名单'
            : '电脑名单已更新；当前点名和草稿已保留，请刷新名单核对后再提交新点名'
      },
    },
  )
  // Turning the page comes before sending. A call from an earlier day may be handed to `earlier`
  // here, and then the next line finds no submission; one that remains in the draft is sent from
  // there.
  turnPage()
  if (work.now.peek().submission) void sending.send()
  env.clock.after(TIDY_MS, tidyUp)

  return {
    ...createLessonRoad({
      ...{ page: env.page, hub, life, say, forward },
      lesson: context,
      scope: lessonScope,
    }),
    ...{ pupils, phase, notice, lesson, lit, panel, earlier, leaves, callAgain },
    busy: sending.busy,
    news: checks.news,
    marks: computed(() => confirmed.value?.marks ?? work.now.value.marks),
    date: computed(() => work.now.value.date),
    message: computed(() => {
      checks.news.value
      return standing({
        said: message.value,
        blocked: blocked.value,
        reload,
        phase: phase.value,
        queuedText,
        callAgain: earlier && { label: '再点一次名', press: callAgain },
      })
    }),
    closed: computed(
      () => blocked.value !== '' || lostLesson || ['legacy', 'confirmed'].includes(phase.value),
    ),
    makePresent,
    pick(pupil, word) {
      // No mark for the word means that the student is present, which takes the same way as the
      // button for it.
      const mark = markFor(word)
      if (!mark) makePresent(pupil)
      else if (set(pupil, mark)) say('ok', `${pupil.name} 已记${word}（点Ta可补原因/返校日期）`)
    },

    tap(pupil) {
      const state = stateOf(work.now.peek().marks, pupil)
      // The first tap on a student who is present or late marks 缺勤. With any other state, so also
      // on the second tap, the panel opens for a reason.
      if (state === '到齐' || state === '迟到') set(pupil, simpleMark('缺勤'))
      else openPanel(pupil)
    },
    async hold(pupil) {
      // Asked before the sheet is shown, and again by `set` and `openPanel` after it closes,
      // because the phase may have changed while it was open.
      if (!mayMark()) return
      const title = `${pupil.name || pupil.key}${pupil.number && `（${pupil.number}号）`}`
      const picked = await hub.sheet(title, [
        { k: 'late', label: '标迟到', hint: '橙格，提交时计迟到' },
        { k: 'watch', label: '见习登记', hint: '到场但不参练（如特异体质/伤病），填原因' },
        { k: 'leave', label: '请假登记', hint: '填原因和预计返校日期' },
      ])
      if (picked === 'late') set(pupil, simpleMark('迟到'))
      if (picked === 'watch') openPanel(pupil, '见习')
      if (picked === 'leave') openPanel(pupil, '请假')
    },
    confirmLeave(kind, reason, returnDate) {
      const at = panel.peek()
      panel.value = undefined
      if (at) set(at.pupil, leaveMark(kind, reason, returnDate))
    },
    closePanel() {
      panel.value = undefined
    },
    reset() {
      const before = work.now.peek().marks
      if (before.size === 0 || !change({ marks: NO_MARKS })) return
      // With A absent and B late before the reset, and B given leave after it, undoing brings back
      // A as absent and keeps B on leave, since later entries win in the new map.
      hub.snack('已重置为全员到齐；原有标记已清除，可重新点选', {
        // Whoever was marked since then keeps that mark.
        onClick: () => change({ marks: new Map([...before, ...work.now.peek().marks]) }),
      })
    },
    chooseDate(date) {
      const kept = work.now.peek().date
      if (!date || date === kept || !mayMark()) return
      if (context) say('warn', `本节课日期固定为 ${context.date}；请从今日课切换课次`)
      else if (date > hub.localDate()) say('warn', `未到上课日不能点名（${date}），已退回 ${kept}`)
      else if (change({ date })) notice.value = ''
    },

    submit() {
      if (!life.holds() || sending.busy.peek() || env.clock.monotonic() - freshSince < REST_MS) return
      const now = phase.peek()
      // What the button does follows the phase: an unsent call is sent, a local one just has its
      // message cleared, and any other that is past marking asks for its receipt. Only in
      // 'marking' is a new submission made, and it is sent only if the draft has stored it.
      if (now === 'unsent') void sending.send()
      else if (now === 'local') clear()
      else if (now !== 'marking') void sending.ask()
      else if (mayMark()) {
        const reason = refusal()
        if (reason) say('warn', reason)
        else if (change({ submission: number() })) void sending.send()
      }
    },

    dropLegacy() {
      const stored = drafts.read(place.kind, place.id, place.scope)
      if (!life.holds() || !legacy.peek()) return
      // The stored draft is put aside before `finish` writes an empty call in its place. The
      // legacy flag falls only once that has worked, so until then the page stays closed for
      // marking.
      putAside(drafts, place, stored, env.clock.now())
      if (!work.finish(fresh())) return
      legacy.value = false
      notice.value = ''
    },
  }
}
