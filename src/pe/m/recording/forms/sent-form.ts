import { computed, type ReadonlySignal, signal } from '@preact/signals'
import { fieldsOf } from '../../../../kit/plain-data.ts'
import { errorText } from '../../../../kit/text/error-text.ts'
import type { SubmitResult } from '../../hub/records.ts'
import type { Message, Tone } from '../messages.ts'
import { onReturn } from '../on-return.ts'
import { PageEnded } from '../page-life.ts'
import { createReceiptChecks } from '../sending/receipt-checks.ts'
import { verdictOf } from '../sending/receipts.ts'
import { type Form, type FormDeps, type FormPlan, openForm } from './form.ts'

export interface SentFormDeps extends FormDeps {
  ask(question: string): Promise<boolean>
}

/** What a page says on its record's way. */
export interface SentFormTexts {
  /** What the record is called. */
  subject: string
  /** After the word that the record waits on the phone. */
  keptWhileQueued: string
  /** After a refusal, and after a question that failed. */
  kept: string
  taken: string
  sentEarlier: string
  /** Before the reason. */
  notSent: string
  received: string
  committed: string
  /** Where the computer gives no reason for its refusal. */
  whereToLook: string
}

export type Phase = 'editing' | 'sending' | 'sent' | 'failed' | 'committed'

/**
 * A form that stays on the phone, locked, until the computer's receipt has come. To a teacher who opens the page or
 * comes back to it after that, it is empty and open.
 */
export interface SentForm<Fields>
  extends Pick<Form<Fields>, 'fields' | 'locked' | 'trouble' | 'leftClassless' | 'type' | 'keep'> {
  readonly phase: ReadonlySignal<Phase>
  readonly message: ReadonlySignal<Message | undefined>
  /** The last press brought the record nowhere. */
  readonly retry: ReadonlySignal<boolean>
  say(tone: Tone | undefined, text: string): void
  hush(): void
  send(): void
  checkReceipt(): Promise<void>
  /** Opens a form that the computer has refused; the next send is a new record. */
  editAgain(): Promise<void>
}

type Plan<Fields> = Omit<FormPlan<Fields>, 'given' | 'notGiven' | 'around'> & { texts: SentFormTexts }

const EDIT_AGAIN = '请先核对待传记录和电脑原账。重新编辑会生成新提交，原记录仍保留，确定继续吗？'

export function openSentForm<Fields extends object>(
  deps: SentFormDeps,
  plan: Plan<Fields>,
): SentForm<Fields> {
  const { env, hub, life, ask } = deps
  const { type, texts } = plan
  const message = signal<Message | undefined>(undefined)
  const answer = signal<'failed' | 'committed' | undefined>(undefined)
  const retry = signal(false)
  const say = (tone: Tone | undefined, text: string) => {
    message.value = { tone, text }
  }
  const hush = () => {
    message.value = undefined
  }

  const form = openForm(deps, {
    ...plan,
    given,
    notGiven(reason) {
      retry.value = true
      say('bad', texts.notSent + reason)
    },
  })
  /** What had been sent when the teacher last came to the page. */
  let sentEarlier = form.sent.peek()
  const checks = createReceiptChecks(env, deps, () => {
    const sent = form.sent.peek()
    return sent && verdict() !== 'committed' ? [sent.qid] : []
  })
  const phase = computed<Phase>(() => {
    if (form.busy.value) return 'sending'
    return form.sent.value ? (answer.value ?? 'sent') : 'editing'
  })

  function verdict() {
    const sent = form.sent.peek()
    if (!sent) return undefined
    return verdictOf({ qid: sent.qid, type, destination: sent.binding.destination }, hub.receipt(sent.qid))
  }

  function given(reply: SubmitResult): void {
    checks.sent()
    if (settled()) showReceipt()
    else if (form.sent.peek() === sentEarlier) {
      say(undefined, texts.sentEarlier)
      checks.ask().catch(() => undefined)
    } else if (reply.queued) say('ok', `${hub.queuedText(texts.subject, reply)}。${texts.keptWhileQueued}`)
    else say('ok', texts.taken)
  }

  function settled(): 'failed' | 'committed' | undefined {
    const now = verdict()
    return now === 'committed' || now === 'failed' ? now : undefined
  }

  /** The computer's answer has the effect of a press on the question for it, whoever has asked. */
  function showNews(): void {
    const now = settled()
    if (now && now !== answer.peek() && !form.busy.peek()) showReceipt()
  }

  function showReceipt(): void {
    const now = verdict()
    answer.value = settled()
    if (now === 'committed') {
      form.finish(form.sent.peek() === sentEarlier ? plan.read({}) : undefined)
      say('ok', texts.committed)
    } else if (now === 'failed') {
      const reason = hub.receipt(form.sent.peek()?.qid ?? '')?.reason || texts.whereToLook
      say('bad', `电脑入账失败：${reason}。${texts.kept}`)
    } else if (now === 'received') say(undefined, texts.received)
    else say(undefined, '本机待传，或尚未取得电脑原账回执。手机草稿仍保留。')
  }

  function comeBack(): void {
    if (form.busy.peek()) return
    sentEarlier = form.sent.peek()
    if (phase.peek() === 'committed') form.finish(plan.read({}))
  }

  showNews()
  form.resume()
  onReturn(env.page, life, comeBack)
  checks.news.subscribe(() => {
    // While the page is covered nothing may be touched, and no second event tells of the same answer.
    life.wait(Promise.resolve()).then(showNews, () => undefined)
  })
  return {
    fields: form.fields,
    locked: form.locked,
    trouble: form.trouble,
    leftClassless: form.leftClassless,
    type(typed) {
      // It would seem to speak of what is being written now.
      if (message.peek()?.text === texts.committed) hush()
      form.type(typed)
    },
    keep: form.keep,
    phase,
    message,
    retry,
    say,
    hush,
    send() {
      if (!form.send()) return
      answer.value = undefined
      retry.value = false
      say(undefined, '正在保存…')
    },
    async checkReceipt() {
      const sent = form.sent.peek()
      if (!sent || !life.holds()) return
      say(undefined, '正在查询电脑回执…')
      try {
        await checks.ask()
        if (form.sent.peek() === sent && phase.peek() !== 'committed') showReceipt()
      } catch (error) {
        if (error instanceof PageEnded || form.sent.peek() !== sent) return
        // A refusal that has come already needs no computer to be read.
        if (verdict() === 'failed') showReceipt()
        else say('bad', `回执查询失败：${errorText(error, '请稍后重试')}。${texts.kept}`)
      }
    },
    async editAgain() {
      if (phase.peek() !== 'failed' || !(await ask(EDIT_AGAIN)) || !life.holds()) return
      // Read afresh: what it named when it was sent, such as a student, may be gone.
      form.release(plan.read(fieldsOf(form.fields.peek())))
      say(undefined, '可继续编辑本机草稿。')
    },
  }
}
