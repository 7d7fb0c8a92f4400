import { batch, computed, type ReadonlySignal, type Signal, signal } from '@preact/signals'
import type { Clock } from '../../../../../kit/env/env.ts'
import { errorText } from '../../../../../kit/text/error-text.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { LineUpClass } from '../line-up-class.ts'
import { directView, type LineUpPoint } from '../view.ts'
import type { Work } from '../work.ts'
import type { CallOfLesson } from './lesson.ts'
import { afterCardTap, afterHeadTap, allPresent, type LineUpMark, type Marks, withMark } from './marks.ts'
import { attendanceOf, objectionTo, type SignIn, signInPayload } from './message.ts'
import { createRound } from './round.ts'

export interface Menu {
  objection?: string
  /** What was marked in the list would be lost: pressed once more, the sign-in goes all the same. */
  isForList?: boolean
}

/** Who is there, for as long as the page is open. */
export interface Signing {
  readonly marks: ReadonlySignal<Marks>
  readonly date: ReadonlySignal<string>
  /** Says whose day it is where the page has stood open over night; else empty. */
  readonly dayNotice: ReadonlySignal<string>
  /** Which point the card shows; it may lie beyond a view that has shrunk. */
  readonly position: Signal<number>
  readonly sent: ReadonlySignal<boolean>
  /** Nothing can be marked or sent now. */
  readonly locked: ReadonlySignal<boolean>
  /** The menu while it is open, with what stopped the send. */
  readonly menu: Signal<Menu | undefined>
  readonly failure: ReadonlySignal<string>
  today(): string
  withoutPhoto(start: 'all-present' | 'one-by-one'): void
  tapHead(key: string): void
  holdHead(key: string): void
  /** False when nothing has changed. */
  tapCard(key: string): boolean
  allPresent(): void
  chooseDate(date: string): void
  newRound(): void
  /** The page stands on another day: what was handed in is done with. */
  turnDay(): void
  submit(): Promise<void>
}

interface Deps {
  clock: Pick<Clock, 'after'>
  hub: Pick<MHub, 'localDate' | 'queuedText'>
  group: ReadonlySignal<LineUpClass>
  work: Work
  noteLesson: CallOfLesson['note']
  /** How many students are marked in the list for that day, and not handed in. */
  markedInList(date: string): number
}

/** The second of two quick taps is no answer. */
const REST_MS = 1000
const ALL_PRESENT_MS = 1500
const SENT_MS = 2200

export function createSigning(deps: Deps): Signing {
  const { clock, hub, group, work, noteLesson } = deps
  const round = createRound(() => hub.localDate())
  const { marks, date } = round
  const position = signal(0)
  const sent = signal(false)
  const menu = signal<Menu | undefined>(undefined)
  const failure = signal('')
  /** What has been on the screen for long enough to be answered. */
  let read: Menu | undefined

  const mayMark = () => !sent.peek() && work.free()
  const pointsNow = (): readonly LineUpPoint[] => {
    const screen = work.screen.peek()
    return screen.mode === 'sign' ? screen.view.points : []
  }

  function setMarks(next: Marks): void {
    failure.value = ''
    round.mark(next)
  }

  function mark(key: string, next: (mark: LineUpMark | undefined) => LineUpMark): boolean {
    if (!mayMark()) return false
    setMarks(withMark(marks.peek(), key, next(marks.peek().get(key))))
    return true
  }

  function newRound(): void {
    batch(() => {
      round.begin()
      sent.value = false
      position.value = 0
      menu.value = undefined
      failure.value = ''
      work.notice.value = { text: '新一轮签到已开始，请重新逐人核对' }
    })
  }

  /** What keeps the sign-in from being sent, if anything does. */
  function stopFor(signIn: SignIn): Menu | undefined {
    const objection = objectionTo(signIn, hub.localDate())
    if (objection) return { objection }
    const marked = deps.markedInList(signIn.date)
    const text = `列表里标了 ${marked} 人，还没提交，这里不会带上。请回「列表」提交；仍要按队列提交，请再点一次`
    const isAnswer = menu.peek() === read && read?.objection === text
    return marked === 0 || isAnswer ? undefined : { objection: text, isForList: true }
  }

  /** Good news, which after a while gives way to `then`. */
  function cheer(text: string, ms: number, then: { text: string } | undefined): void {
    const notice = { tone: 'ok', text } as const
    work.notice.value = notice
    clock.after(ms, () => {
      if (work.notice.peek() === notice) work.notice.value = then
    })
  }

  return {
    marks,
    date,
    dayNotice: computed(() => (sent.value ? '' : round.dayNotice.value)),
    position,
    sent,
    locked: computed(() => sent.value || work.submitting.value),
    menu,
    failure,
    today: () => hub.localDate(),
    withoutPhoto(start) {
      if (!work.free()) return
      const view = directView(group.peek().pupils)
      if (start === 'all-present' && !sent.peek()) setMarks(allPresent(view.points))
      work.screen.value = { mode: 'sign', view }
    },
    tapHead: (key) => void mark(key, afterHeadTap),
    holdHead: (key) => void mark(key, () => '迟'),
    tapCard: (key) => mark(key, afterCardTap),
    allPresent() {
      if (!mayMark()) return
      setMarks(allPresent(pointsNow()))
      menu.value = undefined
      cheer('已全部到齐', ALL_PRESENT_MS, undefined)
    },
    chooseDate(next) {
      if (!next) return
      round.chooseDate(next)
      // What was marked on another day does not become today's.
      if (round.isOld.peek() && next === hub.localDate()) newRound()
    },
    newRound() {
      if (work.free()) newRound()
    },
    turnDay() {
      if (sent.peek()) return newRound()
      failure.value = ''
      round.turn()
    },
    async submit() {
      if (!mayMark()) return
      const signIn = { group: group.peek(), points: pointsNow(), marks: marks.peek(), date: date.peek() }
      const today = hub.localDate()
      const stop = stopFor(signIn)
      menu.value = stop
      if (stop) {
        clock.after(REST_MS, () => {
          read = stop
        })
        return
      }
      failure.value = ''
      try {
        const meta = { cls: signIn.group.className, n: signIn.points.length, label: '队列签到' }
        const reply = await work.send('rollcall', signInPayload(signIn), meta, (record) =>
          noteLesson(record, attendanceOf(signIn)),
        )
        const text = reply.queued
          ? `${hub.queuedText('队列签到', reply)}；电脑原账仍需核对`
          : '电脑端已接收队列签到，仍需在电脑端核对入账'
        sent.value = true
        cheer(text, SENT_MS, { text })
        // The phone was put away before the answer, and woke on another day.
        if (hub.localDate() !== today) newRound()
      } catch (error) {
        failure.value = `提交失败：${errorText(error)}`
      }
    },
  }
}
