import { computed, effect, type ReadonlySignal, untracked } from '@preact/signals'
import type { Stop } from '../../../../../kit/env/env.ts'
import { type Verdict, verdictOf } from '../../../recording/sending/receipts.ts'
import type { Desk } from '../desk.ts'
import type { Pupil } from '../opening/pupils.ts'
import type { Sent } from './marks.ts'
import { businessIdOf } from './message.ts'
import type { Sheet } from './sheet.ts'
import type { FitnessLap } from './work.ts'

/** Whether a student may still get a result: only while it is empty, or `current`, which is the row at hand. */
export type CompletionState = '' | 'current' | 'draft' | 'local' | 'received' | 'failed'

export interface SentResult extends Sent {
  verdict: Verdict
}

/** Where each student stands in the item. Whoever computes from these functions follows their changes. */
export interface Standing {
  /** The results that have their number, by student. */
  readonly sent: ReadonlySignal<ReadonlyMap<string, SentResult>>
  rowOf(key: string): FitnessLap | undefined
  completion(key: string, atHand?: FitnessLap): CompletionState
  /** Takes part, can be told from the others, and has no result yet. */
  isFree(pupil: Pupil): boolean
  verdict(qid: string): Verdict
  /** Brings the marks up to date with the computer's receipts, from now until it is stopped. */
  follow(): Stop
}

const TEXTS: Readonly<Record<CompletionState, string>> = {
  '': '',
  current: '本条已记下',
  draft: '本项目已记下',
  local: '已保存在手机里，还没发到电脑',
  received: '电脑已接收',
  failed: '电脑未保存，手机原件保留',
}

export const completionText = (state: CompletionState): string => TEXTS[state]

export function standingIn({ hub, life, news, computer, say, hush }: Desk, sheet: Sheet): Standing {
  const { work, rows, marks } = sheet
  const record = {
    type: 'fitness',
    destination: life.binding.destination,
    businessId: businessIdOf(sheet.batch),
  }
  const outgoing = computed(() => work.value.outgoing)
  const retestKey = computed(() => work.value.retestKey)

  function verdict(qid: string): Verdict {
    news.value
    return verdictOf({ ...record, qid }, qid ? hub.receipt(qid) : null)
  }

  const sent = computed(() => {
    const all = new Map(marks.sent.value)
    for (const { qid, results, marksKey } of outgoing.value) {
      if (marksKey !== sheet.marksKey) continue
      for (const [key, raw] of Object.entries(results))
        all.set(key, { mark: 'local', qid, raw, recent: true })
    }
    return new Map([...all].map(([key, result]) => [key, { ...result, verdict: verdict(result.qid) }]))
  })
  const rowOf = (key: string) => rows.value.find(({ assigned, ids }) => assigned && ids.includes(key))

  function completion(key: string, atHand?: FitnessLap): CompletionState {
    const row = rowOf(key)
    const result = key === retestKey.value || key === row?.retestOf ? undefined : sent.value.get(key)
    if (result) return result.verdict === 'failed' ? 'failed' : result.mark
    if (!row) return ''
    return row === atHand ? 'current' : 'draft'
  }

  function settleDeletion(key: string, qid: string): void {
    const answer = verdict(qid)
    if (answer !== 'committed' && answer !== 'failed') return
    marks.endDeletion(key, answer === 'committed')
    const pupil = sheet.pupil(key)
    if (answer === 'failed') {
      const text = `删除未完成：${hub.receipt(qid)?.reason || '请在原电脑核对'}；${pupil?.label ?? ''}的成绩仍保留`
      say('warn', text, { action: { label: '知道了', press: hush } })
    } else if (computer.rows.value) {
      // Until the computer is read again.
      const others = computer.rows.value.filter(({ student_uid }) => student_uid !== pupil?.student_uid)
      computer.take(others, computer.context.value)
    }
  }

  function settle(): void {
    const arrived = [...marks.sent.value]
      .filter(([, { mark, qid }]) => mark === 'local' && ['received', 'committed'].includes(verdict(qid)))
      .map(([key]) => key)
    try {
      if (arrived.length > 0) marks.markReceived(arrived)
      for (const [key, { qid }] of marks.deletions.value) settleDeletion(key, qid)
    } catch {
      // The receipts stay, and the next news brings the page here again.
    }
  }

  return {
    sent,
    rowOf,
    completion,
    verdict,
    isFree: (pupil) => !pupil.issue && sheet.eligible.includes(pupil) && completion(pupil.key) === '',
    follow: () =>
      effect(() => {
        news.value
        marks.sent.value
        marks.deletions.value
        untracked(() => life.holds() && settle())
      }),
  }
}
