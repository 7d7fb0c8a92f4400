import type { Env } from '../../../../../kit/env/env.ts'
import { errorText } from '../../../../../kit/text/error-text.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import { isForgotten } from '../../../hub/outbox/receipts/forgotten.ts'
import { isMarked } from '../../../hub/transfer/marks.ts'
import type { Say } from '../../../recording/messages.ts'
import { PageEnded, type PageLife } from '../../../recording/page-life.ts'
import { verdictOf } from '../../../recording/sending/receipts.ts'
import type { HistoryEntry, PhoneHistory } from '../history/phone-history.ts'
import { findOpenVoid } from './open-void.ts'
import type { ScoreContext } from './operations.ts'
import { findScore } from './removal.ts'

/** Takes scores back after they have left their test. */
export interface Withdrawing {
  /** The score waits in the outbox, and lies at no computer to be saved there. */
  isUnsent(qid: string): boolean
  /** Deletes a score that no computer is known to have, with its corrections. */
  remove(entry: HistoryEntry): Promise<void>
  /** Asks the computer to strike a score from its books. Until it agrees the score counts. */
  strike(entry: HistoryEntry): Promise<void>
  /** Draws the conclusions from what the computer has answered. */
  settle(): void
}

interface Deps {
  env: Pick<Env, 'clock' | 'local'>
  hub: Pick<MHub, 'sheet' | 'voidClassscore' | 'discardUnsentClassscore' | 'receipt'>
  life: PageLife
  place: Pick<ScoreContext, 'className' | 'classId' | 'peClassId'>
  history: PhoneHistory
  /** Where the scores are found. */
  tests: Parameters<typeof findScore>[0]
  say: Say
}

export function createWithdrawing({ env, hub, life, place, history, tests, say }: Deps): Withdrawing {
  const find = (qid: string) => findScore(tests, qid)
  /** The score and the corrections that rest on it. */
  const chainOf = (qid: string) => find(qid)?.operations.map((operation) => operation.qid) ?? [qid]
  /** It lies at a computer for the teacher to save it there. */
  const isTransferred = (qid: string) => isMarked(env, qid)
  const removalQuestion = (qid: string) => {
    if (chainOf(qid).some(isTransferred)) {
      return '这条已送到电脑等待保存。手机上删除后，请在电脑上也放弃它，否则仍会入账。'
    }
    return isForgotten(env, qid)
      ? '只删除手机上的这条？电脑可能已经保存了它。'
      : '删除这条成绩？电脑还没收到它，删除后不会有记录。'
  }
  const confirms = async (title: string, label: string) =>
    (await life.wait(hub.sheet(title, [{ k: 'yes', label, tone: 'bad' }]))) === 'yes'
  const forget = (qids: readonly string[]) =>
    history.change((entries) => entries.filter(({ qid }) => !qids.includes(qid)))
  /** Out of its test and out of the list, with everything that rests on it. */
  const drop = (qid: string) => {
    const held = find(qid)
    held?.remove(qid)
    forget([qid, ...(held?.operations.map((operation) => operation.qid) ?? [])])
  }
  const note = (score: string, asked: Pick<HistoryEntry, 'voidQid' | 'voidedAt'>) =>
    history.change((entries) =>
      entries.map((entry) => (entry.qid === score ? { ...entry, ...asked } : entry)),
    )
  /** Scores whose request to be struck is still on its way into the outbox. */
  const asking = new Set<string>()
  /**
   * Notes the request that the outbox has for the score, if any. This can't wait for the answer: with the computer out
   * of reach the page may be left before.
   */
  const noteRequest = (score: string) => {
    const voidQid = findOpenVoid(env, hub, score)
    if (voidQid) note(score, { voidQid })
    return voidQid !== undefined
  }
  const tellUnless = (error: unknown, text: (message: string) => string, otherwise: string) => {
    if (!(error instanceof PageEnded)) say('warn', text(errorText(error, otherwise)))
  }

  return {
    isUnsent: (qid) => !isTransferred(qid) && !isForgotten(env, qid),

    async remove({ qid }) {
      try {
        if (!(await confirms(removalQuestion(qid), '删除'))) return
        const chain = chainOf(qid)
        // The last one first: whatever stays when this breaks off still stands on its original.
        for (const each of [...chain].reverse()) {
          const gone = await life.wait(hub.discardUnsentClassscore(each))
          if (!gone && hub.receipt(each)) {
            return say('warn', '这条记录已不在手机队列里，请刷新后核对')
          }
          drop(each)
        }
      } catch (error) {
        tellUnless(error, (message) => message, '删除失败，请刷新后重试')
      }
    },

    async strike({ qid, date, project, unit, scores }) {
      try {
        const title = '作废这条成绩？电脑上也会同步消失（原账保留可追溯，不做物理删除）。'
        if (!(await confirms(title, '作废'))) return
        const entry = history.entries.peek().find((one) => one.qid === qid)
        if (!entry) return say('warn', '找不到这条成绩，请刷新后重试')
        // The computer would refuse a second request, and the score would seem to stand.
        if (asking.has(qid) || entry.voidQid || noteRequest(qid)) return say('ok', '已提交作废，待电脑确认')
        asking.add(qid)
        const [first] = scores
        const change = {
          ...place,
          date,
          projectName: project,
          unit,
          target_qid: qid,
          student_name: first?.name ?? '',
          student_uid: first?.uid ?? '',
          base_raw: first?.score ?? 0,
          base_revision: 0,
        }
        const request = await life.wait(hub.voidClassscore(qid, change)).finally(() => asking.delete(qid))
        const voidedAt = new Date(env.clock.now()).toISOString()
        note(qid, request.qid ? { voidQid: request.qid } : { voidedAt })
        say('ok', '已提交作废，电脑上也会消失', { ms: 4000 })
      } catch (error) {
        tellUnless(error, (message) => `作废未完成：${message}；原成绩仍保留`, '请检查连接与原账号')
      }
    },

    settle() {
      for (const score of asking) if (noteRequest(score)) asking.delete(score)
      for (const { qid, voidQid, scores } of history.entries.peek()) {
        if (!voidQid) continue
        const receipt = hub.receipt(voidQid)
        const { destination } = life.binding
        const verdict = verdictOf({ qid: voidQid, type: 'classscore', destination }, receipt)
        // Nobody can take the request back: with nothing left of it, the computer has agreed.
        if (verdict === 'committed' || isForgotten(env, voidQid)) drop(qid)
        if (verdict !== 'failed') continue
        history.change((entries) =>
          entries.map((entry) => {
            const { voidQid: _, ...kept } = entry
            return entry.qid === qid ? kept : entry
          }),
        )
        const why = receipt?.reason ? `：${receipt.reason}` : ''
        say('warn', `电脑没有作废${scores[0]?.name ?? '这位学生'}的成绩，原成绩仍保留${why}`)
      }
    },
  }
}
