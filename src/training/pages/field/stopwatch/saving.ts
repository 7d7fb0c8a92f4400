/*
 * Sends the bound laps of a round to the cloud so that a lap can be sent again without changing
 * what was sent. For each lap `prepare` writes the submission into the round, `send` makes that
 * durable and passes it through the outbox, and `keepReceipt` records the answer. The order
 * matters: whatever has left the device must already be in the vault. A failure after that marks
 * the lap as unknown, with its submission kept for the next attempt.
 */
import { failureText } from '../../../../kit/text/failure-text.ts'
import { isUnanswered } from '../../../api/errors.ts'
import { SINGLE_PATH } from '../../../records/intent.ts'
import { lapUnconfirmed, type StopwatchLap } from '../../../records/stopwatch-round.ts'
import { type Keeper, NOT_KEPT, type StopwatchServices } from './keeper.ts'
import type { Roster } from './roster.ts'
import { countLaps, scoreRecordOf, withEvent, withLapChanged } from './round.ts'
import { timedEvent } from './timed-events.ts'

export interface Saving {
  /**
   * Asks, then sends the bound laps one by one, up to the first that is not confirmed. Where the very first gets no
   * answer, all of them wait in the outbox.
   */
  saveGroup(): Promise<void>
}

type Submission = NonNullable<StopwatchLap['submission']>

const LARGEST_SCORE = 100_000

export function createSaving(services: StopwatchServices, keeper: Keeper, roster: Roster): Saving {
  const { store, vault, outbox } = services
  const { round, say, write } = keeper
  // `busy` is left out on purpose of these checks, as it is already set while `saveLaps` calls
  // `prepare`; `saveGroup` covers it with `mayAct`.
  const maySend = () =>
    keeper.current() &&
    keeper.canWrite.peek() &&
    !keeper.offline &&
    roster.ready.peek() &&
    !keeper.checkClock()
  const changed = (lapId: string, change: Partial<StopwatchLap>) =>
    withLapChanged(round.peek(), lapId, change)
  // Leaves the submission in place, so the lap still counts as sent and keeps its athlete.
  const inDoubt = (lapId: string) =>
    changed(lapId, { saveState: 'unknown', saved: undefined, recordId: undefined })

  function refuse(why: string): undefined {
    say(why)
    return undefined
  }

  /** Writes into the lap what is about to be sent. It is never changed again, so that each resend is the same. */
  function prepare(lapId: string): Submission | undefined {
    const before = round.peek()
    const lap = before.laps.find(({ id }) => id === lapId)
    if (!maySend() || !lap?.athleteId || !lapUnconfirmed(lap)) return undefined
    const { athleteId } = lap
    const boundTwice = before.laps.some((other) => other !== lap && other.athleteId === athleteId)
    // A lap that has a submission skips this check, because it has to be sent again as it is even
    // if the athlete has left the team since.
    if (!lap.submission && (boundTwice || !roster.isInScope(athleteId))) {
      return refuse('队员状态已变化或本轮已登记，请核对')
    }
    const event = timedEvent(before.event)
    if (!event) return refuse('请先明确选择计时项目和距离')
    const submission = lap.submission ?? scoreRecordOf(before, lap, athleteId)
    // Written as a negation so that NaN is refused too. A score of 0 fails, and exactly 100000
    // passes.
    if (!(submission.score > 0 && submission.score <= LARGEST_SCORE))
      return refuse('本次用时超出成绩范围，请核对')
    const named = withEvent(roster.fixedIn(before), event)
    // If the vault refuses, the screen goes back to `before`, without the submission, and nothing
    // is sent.
    return write(withLapChanged(named, lapId, { submission, saveState: 'saving' }), before)
      ? submission
      : undefined
  }

  /** The id of the cloud's record. */
  async function send(
    lapId: string,
    submission: Submission,
    others: readonly StopwatchLap[],
  ): Promise<number | undefined> {
    try {
      // Comes before the request: a page closed in between still finds the submission in its
      // round.
      await vault.flushTrainingStorage()
      if (!keeper.current()) return undefined
      return (await outbox.retryRecordIntent(outbox.retainRecordIntent(SINGLE_PATH, submission, lapId))).id
    } catch (error) {
      write(inDoubt(lapId))
      say(`${failureText(error, '登记未确认')}；原提交已保留，保存本组时用原编号重试核对`)
      // Without an answer the other laps would fare no better, so they are queued unsent. `others`
      // is filled for the first lap only; after a later failure the rest stay as they are.
      if (isUnanswered(error)) for (const { id } of others) leaveToOutbox(id)
      return undefined
    }
  }

  function leaveToOutbox(lapId: string): void {
    const submission = prepare(lapId)
    if (!submission) return
    try {
      outbox.retainRecordIntent(SINGLE_PATH, submission, lapId)
    } finally {
      // Runs also when the outbox throws, so that the lap does not stay in the state of being
      // saved. The error still reaches `saveLaps`.
      write(inDoubt(lapId))
    }
  }

  async function keepReceipt(lapId: string, recordId: number): Promise<boolean> {
    // The fallback shows the lap as unknown although the cloud has answered, because a receipt
    // that is not stored would be gone after a reload.
    if (!write(changed(lapId, { saved: true, recordId, saveState: 'saved' }), inDoubt(lapId))) {
      say('服务器回执已收到，但本机确认写入失败；原计次与提交编号保留，请先恢复本机保存再用原编号核对')
      return false
    }
    try {
      await vault.flushTrainingStorage()
    } catch (error) {
      write(inDoubt(lapId))
      // Has to follow the `write` above, which clears the warning when it succeeds.
      keeper.warning.value = NOT_KEPT
      say(`${failureText(error, '本机保存失败')}；服务器回执尚未持久确认，原编号保留，请恢复存储后核对`)
      return false
    }
    void store.fetchAthletes(true)
    return true
  }

  /** The others are those that wait with it when nothing gets through. */
  async function saveLap(lapId: string, others: readonly StopwatchLap[]): Promise<boolean> {
    const submission = prepare(lapId)
    // Becomes undefined when nothing was prepared or confirmed. The comparison below is with
    // undefined, so an id of 0 would count as a receipt.
    const recordId = submission && (await send(lapId, submission, others))
    return recordId !== undefined && keeper.current() && keepReceipt(lapId, recordId)
  }

  async function saveLaps(laps: readonly StopwatchLap[], unbound: number): Promise<void> {
    // Makes `mayAct` false, so no lap can be bound anew while the group is on its way.
    keeper.busy.value = true
    say('')
    try {
      for (const [at, { id }] of laps.entries()) {
        // The step that failed has already said why, so the loop ends without a message of its
        // own.
        if (!(await saveLap(id, at === 0 ? laps.slice(1) : []))) return
      }
      say(`本组${laps.length}笔已确认保存；${unbound}条未绑定计次仍保留。已提交更正请到学员成绩处理。`)
    } catch (error) {
      say(`${failureText(error, '保存本组时发生错误')}；原计次已保留，请核对本机记录后重试`)
    } finally {
      keeper.busy.value = false
    }
  }

  return {
    async saveGroup() {
      if (!keeper.mayAct() || !maySend() || keeper.asking.peek()) return
      const { running, event, laps } = round.peek()
      const { bound, untested, unbound, unconfirmed } = countLaps(round.peek())
      if (running) return say('请先结束计时，再核对保存本组')
      if (!timedEvent(event)) return say('请先明确选择计时项目和距离，不能按用时猜测')
      if (unconfirmed === 0) return say('本组没有待保存的已绑定成绩')
      const agreed = await keeper.confirm({
        title: '核对保存本组',
        content: `已绑定${bound}人，未测${untested}人，多余计次${unbound}条。只保存已绑定且未确认的${unconfirmed}笔；未测不补成绩，多余计次仍留在本机。确认保存？`,
      })
      // These laps were read before the question. They still hold, since `confirm` gives false
      // once the round's id, event or laps differ.
      if (agreed) await saveLaps(laps.filter(lapUnconfirmed), unbound)
    },
  }
}
