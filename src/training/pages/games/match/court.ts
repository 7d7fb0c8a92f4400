import { type ReadonlySignal, signal } from '@preact/signals'
import { attempt } from '../../../../kit/attempt.ts'
import { failureText } from '../../../../kit/text/failure-text.ts'
import type { Current } from '../../../identity/people.ts'
import type { PageServices } from '../../../page-kit/services.ts'
import { isRejectedBeforeCommit } from '../../../records/record-failure.ts'
import type { PlayTimeTracker } from './play-time.ts'

/** Who is on court, as the vault's clocks have it. */
export interface Court {
  onCourt: ReadonlySignal<ReadonlyMap<string, number>>
  /**
   * For a vault that has just opened, and whenever another app or a dark screen covers the page or no longer does. Gives
   * the stints that had ended meanwhile, and whether each is settled.
   */
  resume(): Promise<boolean[]>
  sendOn(athleteId: string): void
  /** False when the stint is not in the cloud; the coach has been told. */
  settlePlayer(athleteId: string): Promise<boolean>
  /**
   * Ends all stints at this moment, and sends those too that wait from before. False while one can't be sent; the coach
   * has been told. What the cloud refuses it would refuse again.
   */
  settleMatch(): Promise<boolean>
}

type Outcome = 'booked' | 'refused' | 'waits'

export function createCourt(
  { env, vault, overlays }: Pick<PageServices, 'env' | 'vault' | 'overlays'>,
  tracker: PlayTimeTracker,
  /** Leaving the page ends every stint, and the coach must hear of a failure also then. */
  sameCoach: Current,
): Court {
  const onCourt = signal<ReadonlyMap<string, number>>(new Map())
  const settling = new Map<string, Promise<Outcome>>()

  function read(): void {
    if (!sameCoach() || !vault.trainingStorageReady()) return
    try {
      onCourt.value = tracker.active()
    } catch {
      overlays.toast('无法读取本机计时，请检查存储空间')
    }
  }

  async function outcomeOf(sending: Promise<unknown>): Promise<Outcome> {
    try {
      await sending
      return 'booked'
    } catch (error) {
      if (sameCoach()) overlays.toast(`${failureText(error, '暂未上传')}，已保留，请核对待确认提交`)
      return isRejectedBeforeCommit(error) ? 'refused' : 'waits'
    }
  }

  async function settle(athleteId: string): Promise<Outcome> {
    const outcome = await outcomeOf(tracker.settle(athleteId))
    settling.delete(athleteId)
    read()
    return outcome
  }

  async function settleOnce(athleteId: string): Promise<Outcome> {
    if (!onCourt.peek().has(athleteId)) return 'booked'
    // A second tap would find the clock gone and announce a success that nobody has confirmed.
    const outcome = settling.get(athleteId) ?? settle(athleteId)
    settling.set(athleteId, outcome)
    return outcome
  }

  const settlePlayer = async (athleteId: string) => (await settleOnce(athleteId)) === 'booked'

  return {
    onCourt,
    async resume() {
      // A clock that can't take the mark just runs on.
      attempt(() => tracker.setSeen(env.page.visible()))
      read()
      return Promise.all([...onCourt.peek().keys()].filter(tracker.wasCutOff).map(settlePlayer))
    },
    sendOn(athleteId) {
      try {
        onCourt.value = new Map(onCourt.peek()).set(athleteId, tracker.start(athleteId))
        overlays.toast('已上场，开始计时')
      } catch (error) {
        overlays.toast(failureText(error, '无法保存计时，请检查本机空间'))
      }
    },
    settlePlayer,
    async settleMatch() {
      const waiting = attempt(tracker.waiting) ?? []
      const outcomes = await Promise.all([
        ...[...onCourt.peek().keys()].map(settleOnce),
        ...waiting.map((stint) => outcomeOf(tracker.resend(stint))),
      ])
      return !outcomes.includes('waits')
    },
  }
}
