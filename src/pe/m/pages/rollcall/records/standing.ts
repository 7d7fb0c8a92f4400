import { computed, type ReadonlySignal, type Signal, signal } from '@preact/signals'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { Message } from '../../../recording/messages.ts'
import type { PageLife } from '../../../recording/page-life.ts'
import type { HandOver } from '../../../recording/sending/hand-over.ts'
import type { Verdict } from '../../../recording/sending/receipts.ts'
import { ANOTHER_DAY } from '../../../shell/lessons/resolution.ts'
import type { PageLesson } from '../lesson/lesson.ts'
import type { Marks } from '../marking/marks.ts'
import { unsentNotice } from './draft.ts'
import type { SentRollCall } from './message.ts'
import type { Work } from './work.ts'

/**
 * Where the roll call on the screen is: being taken; on the phone without having reached the outbox; on its way
 * to the computer; a lesson's, and signed in as a line-up or in the computer's books; or left behind by an earlier
 * version.
 */
export type Phase = 'marking' | 'unsent' | Verdict | 'signed-in' | 'confirmed' | 'legacy'

/** The lesson has its roll call. */
const isDone = (phase: Phase) => phase === 'signed-in' || phase === 'confirmed'

/** How the roll call on the screen stands, and what the teacher can do with it. */
export interface Standing {
  readonly marks: ReadonlySignal<Marks>
  readonly phase: ReadonlySignal<Phase>
  /** No mark can be changed. */
  readonly locked: ReadonlySignal<boolean>
  /** The main button has nothing to do. */
  readonly closed: ReadonlySignal<boolean>
  readonly message: ReadonlySignal<Message | undefined>
  /** Why the list on the screen no longer holds; empty while it does. */
  readonly stale: Signal<string>
  /** The lesson was on an earlier day: its roll call may still be on its way, but can no longer be taken. */
  readonly over: Signal<boolean>
}

interface Deps {
  hub: Pick<MHub, 'queuedText' | 'connection'>
  life: Pick<PageLife, 'ended'>
  lesson: Pick<PageLesson, 'lost'>
  work: Work
  handOver: HandOver
  /** Changes when a receipt may have. */
  news: ReadonlySignal<number>
  verdict(sent: SentRollCall): Verdict
  said: ReadonlySignal<Message | undefined>
  /** What the class has already on that day; empty where that changes nothing. */
  called: ReadonlySignal<string>
  reload: Message['action']
  /** Missing where a lesson has only one roll call. */
  callAgain: Message['action']
  /** For what was marked in a lesson of an earlier day. */
  handInLate: Message['action']
}

export const CALL_AGAIN = '再点一次名'
export const OTHER_COMPUTER = '教师账号或电脑连接已变化，请刷新后重新核对名单'

export function followStanding(deps: Deps): Standing {
  const { life, lesson, work, handOver, news, verdict } = deps
  const stale = signal('')
  const over = signal(false)
  const blocked = computed(() => life.ended.value || stale.value)
  const phase = computed((): Phase => {
    news.value
    const { submission } = work.now.value
    const noted = work.noted.value
    if (submission) return handOver.has(submission) ? verdict(submission) : 'unsent'
    if (noted) return noted.verdict === 'committed' ? 'confirmed' : 'signed-in'
    return work.legacy.value ? 'legacy' : 'marking'
  })
  const missed = computed(() => over.value && phase.value === 'marking')
  const isLeft = computed(() => missed.value && work.now.value.marks.size > 0)
  const closed = computed(
    () =>
      phase.value === 'legacy' || isDone(phase.value) || lesson.lost || missed.value || blocked.value !== '',
  )
  /** What an earlier day means for the marks. Whoever is further down the list never sees the page's head. */
  const dayText = computed(() => {
    if (missed.value) return ANOTHER_DAY
    const text = unsentNotice(work.now.value.date)
    return work.notice.value.startsWith(text) ? text : ''
  })
  /** Holds whatever else is said. */
  const standingText = computed(() => {
    if (over.value && isDone(phase.value) && !blocked.value) return ANOTHER_DAY
    return phase.value === 'marking' && !closed.value ? deps.called.value : ''
  })
  return {
    marks: computed(() => (isDone(phase.value) && work.noted.value?.marks) || work.now.value.marks),
    phase,
    locked: computed(() => closed.value || phase.value !== 'marking'),
    closed,
    message: computed(() => {
      news.value
      const message = messageOf(phase.value, blocked.value, dayText.value, deps)
      if (message && isLeft.value) return { ...message, action: message.action ?? deps.handInLate }
      return withText(message, standingText.value)
    }),
    stale,
    over,
  }
}

/** The message above the main button: what was just said, or else how things stand. */
function messageOf(phase: Phase, blocked: string, dayText: string, deps: Deps): Message | undefined {
  const { hub, reload, callAgain } = deps
  const said = deps.said.value
  if (blocked) return { tone: 'warn', text: blocked, action: reload }
  switch (phase) {
    case 'marking':
      return said ?? (dayText ? { tone: 'warn', text: dayText } : undefined)
    case 'local':
      return { tone: 'warn', text: said?.text ?? keptText(hub, phase) }
    case 'queued':
      return { tone: 'warn', text: said?.text ?? keptText(hub, phase), action: callAgain }
    case 'received':
      return {
        tone: said?.tone,
        text: said?.text ?? '点名已发到电脑，电脑保存好后这里会显示；不用重新提交',
        action: callAgain,
      }
    case 'unknown':
      return {
        tone: 'warn',
        text: '电脑保存的点名和手机里的不一样，请在电脑上看一下；手机里的点名还在',
        action: callAgain,
      }
    default:
      return said
  }
}

function withText(message: Message | undefined, text: string): Message | undefined {
  if (!text) return message
  if (!message) return { tone: 'warn', text }
  return { ...message, tone: message.tone === 'bad' ? 'bad' : 'warn', text: `${message.text}。${text}` }
}

/** Where the phone says that it keeps the roll call, and whether anybody has to do something for it. */
function keptText(hub: Deps['hub'], phase: Phase): string {
  const text = hub.queuedText('点名')
  const refused = ['auth', 'computer-account'].includes(hub.connection().mode)
  return phase === 'local' || refused ? text : `${text}；连上电脑后会自动发送`
}

/** The line under the counts. */
export function phaseText(phase: Phase): string {
  switch (phase) {
    case 'confirmed':
      return '电脑已确认'
    case 'signed-in':
      return '已在队列签到 · 待电脑确认'
    case 'marking':
    case 'legacy':
      return '待提交 · 默认到齐，尚未确认'
    case 'unsent':
    case 'local':
    case 'queued':
      return '已存手机 · 待电脑确认'
    default:
      return '已发出 · 待电脑确认'
  }
}

/** How a lesson's roll call stands. */
export function lessonText(phase: Phase, allPresent = false): string {
  switch (phase) {
    case 'confirmed':
      return allPresent ? '本节已确认全到。' : '本节点名已由电脑确认。'
    case 'signed-in':
      return '本节已在队列签到，不用再点名。'
    case 'marking':
    case 'legacy':
      return '本节尚未提交点名；默认到齐只是待确认名单。'
    case 'unsent':
    case 'local':
    case 'queued':
      return '点名已存手机，待电脑按原请求确认。'
    default:
      return '点名已发出，待电脑按原请求确认。'
  }
}

/** What the main button says, and what stands under it. */
export function buttonText(phase: Phase, count: number): { label: string; hint: string } {
  const words = (label: string, hint: string) => ({ label, hint: `${count} 人 · ${hint}` })
  switch (phase) {
    case 'confirmed':
      return words('本节点名已确认', '电脑已确认')
    case 'signed-in':
      return words('本节已在队列签到', '不用再点名')
    case 'legacy':
      return words('有一份旧点名待处理', '还没提交')
    case 'marking':
      return words('提交点名', '还没提交')
    case 'unsent':
      return words('重新发送', '上次没发出去')
    case 'local':
      return words(CALL_AGAIN, '已存手机')
    case 'queued':
      return words('查看电脑是否保存', '已存手机，等电脑保存')
    default:
      return words('查看电脑是否保存', '已发送，等电脑保存')
  }
}
