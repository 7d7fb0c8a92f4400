/*
 * Turns the state of a round and its laps into the words that the coach reads. The functions
 * change nothing and test their conditions in order of precedence, so a later line can rely on the
 * earlier ones having failed.
 */
import { twoDigits } from '../../../../kit/text/two-digits.ts'
import { findSubEvent } from '../../../catalogue/sub-events.ts'
import type { StopwatchLap, StopwatchRound } from '../../../records/stopwatch-round.ts'
import { hasBegun } from './round.ts'

const FORGOTTEN_MS = 7_200_000

/**
 * Has no entry for saved, because lapState answers that case before it looks here.
 */
const OPEN_SAVES = { unknown: '结果未知，待核对', failed: '保存失败', saving: '保存中', pending: '待核对' }

/** Such as 0:13.46 and 62:00.00. */
export function formatTime(ms: number): string {
  // Rounds once, before the split, so that a carry reaches seconds and minutes: 59,996 ms becomes
  // 6000 hundredths and reads 1:00.00, not 0:60.00.
  const hundredths = Math.round(ms / 10)
  const seconds = Math.floor(hundredths / 100)
  return `${Math.floor(seconds / 60)}:${twoDigits(seconds % 60)}.${twoDigits(hundredths % 100)}`
}

/** Once a lap was sent, it reads as the cloud has it. */
export const formatLap = ({ ms, submission }: StopwatchLap): string =>
  formatTime(submission ? submission.score * 1000 : ms)

export const distanceLabel = (event: string): string => findSubEvent(event)?.label ?? '待选距离'

export function lapState({ saved, saveState = 'pending', submission, athleteId }: StopwatchLap): string {
  if (saved) return '已保存'
  if (saveState === 'saved') return '已核对保存'
  if (submission) return OPEN_SAVES[saveState]
  return athleteId ? '待保存' : '未绑定'
}

export function bindLabel(
  { saved, saveState, submission, athleteId }: StopwatchLap,
  offline: boolean,
): string {
  // The order matters: a lap that was sent but is not saved reads as waiting for a check even if
  // it has a runner, so the label for changing the runner appears only before anything was sent.
  if (saved || saveState === 'saved') return '已保存'
  if (submission) return '待核对'
  if (athleteId) return '改配'
  return offline ? '选择队员' : '登记'
}

export function padGuide(round: StopwatchRound, elapsed: number, done: boolean): string {
  if (!hasBegun(round)) return '未开始：点左侧开始；开始后右侧结束'
  if (done) return '已停表：左侧下一轮；右侧结束本轮，回到 00:00'
  if (!round.running) return '已停表：左侧继续计时；右侧结束本轮，回到 00:00'
  return elapsed > FORGOTTEN_MS
    ? '已计时超过 2 小时，可能上次忘了结束：点右侧结束'
    : '计时中：左侧计次，右侧结束'
}

export function keyGuide(round: StopwatchRound, armed: boolean, done: boolean): string {
  // Without the keys in hand no other hint would be true, so this comes before any look at the
  // round.
  if (!armed) return '音量键未接管；请点左右区域操作'
  if (round.running) return '音量键：减键计次；加键结束'
  if (!hasBegun(round)) return '首次任一音量键开始；减键计次；加键结束'
  return done ? '停表后音量键不会开始；请点左侧下一轮' : '停表后音量键不会继续；请点左侧继续'
}

export function preparedTitle({ prepared, rosterIds, event, laps }: StopwatchRound): string {
  return prepared
    ? `${prepared.teamName} · ${prepared.eventLabel} · ${rosterIds.length}人`
    : `未分配队员 · ${distanceLabel(event)} · ${laps.length}次计次`
}
