import { computed, type ReadonlySignal, signal } from '@preact/signals'
import type { Env } from '../../../../../kit/env/env.ts'
import { errorText } from '../../../../../kit/text/error-text.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { LocalRosterEntry } from '../../../hub/records.ts'
import type { Message } from '../../../recording/messages.ts'
import { PageEnded, type PageLife } from '../../../recording/page-life.ts'
import { createHandOver } from '../../../recording/sending/hand-over.ts'
import type { Editor } from '../editor.ts'
import type { RosterStore } from '../store.ts'
import { conflictsIn, type Decision, type Decisions, decisionsOf, type RosterConflict } from './conflicts.ts'
import { createReceiptLine, type Standing } from './receipt-line.ts'

/** A saved class as the teacher has reviewed it for sending. */
interface Plan {
  className: string
  rows: LocalRosterEntry[]
  scope: string
}

export type Review =
  { kind: 'send'; plan: Plan; text: string } | { kind: 'conflicts'; plan: Plan; conflicts: RosterConflict[] }

/** Sends the class in the editor to the computer, which only adds to its own. */
export interface Sending {
  readonly busy: ReadonlySignal<boolean>
  readonly status: ReadonlySignal<Message | undefined>
  readonly standing: ReadonlySignal<Standing | undefined>
  /** What the teacher is asked now. */
  readonly review: ReadonlySignal<Review | undefined>
  prepare(): void
  confirm(): Promise<void>
  cancel(): void
  decide(chosen: ReadonlyMap<string, Decision | undefined>): Promise<void>
  /** Forgets the send, and says why. */
  reset(why?: string): void
}

interface Deps {
  hub: MHub
  life: PageLife
  store: RosterStore
  editor: Pick<Editor, 'className' | 'showsSaved'>
}

export function createSending(env: Env, { hub, life, store, editor }: Deps): Sending {
  // This page lives on when the phone falls back to its own roster and returns, so it binds each record anew.
  const handOver = createHandOver(env, {
    hub,
    life: {
      wait: life.wait,
      get binding() {
        return hub.submissionBinding()
      },
    },
  })
  const line = createReceiptLine(env, { hub, life, handOver, scope: store.scope })
  const busy = signal(false)
  const status = signal<Message | undefined>(undefined)
  const asked = signal<Review | undefined>(undefined)

  const holds = ({ className, rows, scope }: Plan) =>
    life.holds() &&
    store.scope() === scope &&
    editor.showsSaved(className) &&
    JSON.stringify(store.rowsOf(className)) === JSON.stringify(rows)

  function stop(text: string, tone: Message['tone'] = 'warn'): void {
    asked.value = undefined
    status.value = { tone, text }
  }

  function reset(why?: string): void {
    asked.value = undefined
    status.value = why ? { tone: 'warn', text: why } : undefined
    line.clear()
  }

  /** A refused record does not count: it stays in the outbox, and sending again does no harm. */
  const waitingRecord = (className: string) =>
    hub
      .queueSummary()
      .filter((row) => row.type === 'roster' && row.target === 'current' && row.className === className)
      .find(({ state }) => state === 'queued' || state === 'received')

  function propose(className: string): void {
    const rows = store.rowsOf(className)
    if (rows.length === 0) throw new Error('请先保存名单，再点上方班级名称加载已保存的版本。')
    if (!editor.showsSaved(className)) {
      throw new Error('当前输入与已保存名单不同。请先保存，或点班级名称重新加载；未保存内容不会发送。')
    }
    const { mode, label } = hub.connection()
    if (mode === 'local') throw new Error('当前只在手机登记。请先连接并核对目标电脑，再发送已保存名单。')
    const waiting = waitingRecord(className)
    if (waiting) {
      line.follow(waiting.qid)
      throw new Error('请先处理这笔原名单，避免重复发送。')
    }
    const host = targetHost(hub.computerAddress(), env.page.address())
    if (!host) throw new Error('目标电脑尚未核对，请先回“连接教学电脑”确认配对。')
    asked.value = {
      kind: 'send',
      plan: { className, rows, scope: hub.formScope() },
      text: `准备发送已保存的「${className}」${rows.length} 人到 ${host}（${label || '连接待核对'}）。只补不删；收到电脑不等于入账。`,
    }
  }

  async function send(plan: Plan, decisions: Decisions): Promise<void> {
    if (busy.peek() || !holds(plan)) return stop('名单、账号或电脑已变化，请重新点班级名称并核对。')
    busy.value = true
    reset()
    status.value = { text: '正在保存到手机待传队列并核对电脑接收…' }
    try {
      await store.confirmTeacher()
      if (!holds(plan)) return stop('账号、电脑或名单已变化；请到原环境核对待传记录，勿重复发送。')
      const record = { ...handOver.number(), payload: rosterPayload(plan, decisions) }
      const conflicts = conflictsIn(await handOver.give('roster', record), plan.rows)
      if (store.scope() !== plan.scope) throw new PageEnded('')
      status.value = undefined
      line.follow(record.qid)
      if (conflicts.length > 0) asked.value = { kind: 'conflicts', plan, conflicts }
    } catch (error) {
      if (error instanceof PageEnded) return stop('账号或电脑已切换；请到原环境查看原件，勿重复发送。')
      const reason = errorText(error, '请检查电脑连接').replace(/。$/, '')
      stop(`提交未能确认：${reason}。手机名单不变，请先到“连接教学电脑”核对原记录。`, 'bad')
    } finally {
      busy.value = false
    }
  }

  return {
    busy,
    status,
    reset,
    standing: line.standing,
    // The computer's questions are about a list that it has booked: before that, an answer would overtake it.
    review: computed(() =>
      asked.value?.kind === 'conflicts' && line.standing.value?.verdict !== 'committed'
        ? undefined
        : asked.value,
    ),
    prepare() {
      if (busy.peek()) return
      const className = editor.className.peek().trim()
      const earlier = asked.peek()
      reset()
      try {
        propose(className)
      } catch (error) {
        stop(errorText(error, '账号或电脑来源暂不能核对，请重新连接'))
        // A press while the record waits must not cost the questions that came with it.
        if (earlier?.kind === 'conflicts' && earlier.plan.className === className && line.standing.peek()) {
          asked.value = earlier
        }
      }
    },
    async confirm() {
      const review = asked.peek()
      if (review?.kind === 'send') await send(review.plan, {})
    },
    cancel() {
      asked.value = undefined
      status.value = { text: '未发送，手机名单不变。' }
    },
    async decide(chosen) {
      const review = asked.peek()
      if (review?.kind !== 'conflicts') return
      const decisions = decisionsOf(review.conflicts, chosen)
      if (!decisions)
        status.value = { tone: 'warn', text: '仍有暂不处理的学生；不会再次发送，请到电脑名册核对。' }
      else if (holds(review.plan)) await send(review.plan, decisions)
      else stop('账号、电脑或名单已变化，请重新核对。')
    },
  }
}

/** The phone's `uid` means nothing to the computer, and stays here. */
function rosterPayload({ className, rows }: Plan, decisions: Decisions) {
  const students = rows.map(({ name, number, gender }) => ({
    name,
    number: number || '',
    gender: gender || '',
  }))
  return { className, decisions, students }
}

/** The paired computer, or the one that served this page. */
function targetHost(paired: string, here: URL): string {
  if (paired) return new URL(paired).host
  return /^https?:$/.test(here.protocol) ? here.host : ''
}
