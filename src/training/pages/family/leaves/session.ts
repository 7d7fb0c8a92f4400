/*
 * Reads what the leave page needs and sends a leave request, with failures worded for the parent.
 * The readers unwrap one reply each; `askForLeave` settles the final day and gives the text for
 * the toast, and `requestLine` words one row of the history.
 */
import { listOf } from '../../../../kit/plain-data.ts'
import { cloudDay, type HalfDay } from '../../../../kit/time/cloud-days.ts'
import type { LeaveRequest } from '../../../api/endpoints/leave-requests.ts'
import { SESSION_LABELS } from '../../../catalogue/attendance-schedule.ts'
import type { Training } from '../../../create-training.ts'
import { succeeded } from '../../../page-kit/replies.ts'
import { leaveDay, prettyDate } from './calendar.ts'

export interface LeaveWish {
  /** None while the parent has no child. */
  athleteId: string | undefined
  /** None for today. */
  pickedDay: string | undefined
  /**
   * `HalfDay` for half a day, 'full' for the whole one.
   */
  session: HalfDay | 'full'
  /**
   * As typed; it is trimmed when sent and may be empty.
   */
  reason: string
}

type Deps = Pick<Training, 'parentApi'>

export const readChildren = async ({ parentApi }: Deps, token: string) =>
  listOf(succeeded(await parentApi.children(token), '加载失败').data)

export const readRequests = async ({ parentApi }: Deps, token: string) =>
  listOf(succeeded(await parentApi.myLeaves(token), '加载失败').data)

/** Gives what the parent is told. */
export async function askForLeave(
  { parentApi, env }: Deps & Pick<Training, 'env'>,
  token: string,
  wish: LeaveWish,
): Promise<string> {
  const { athleteId, pickedDay, session, reason } = wish
  // Thrown before any request, when the form had no child to offer.
  if (!athleteId) throw new Error('请先绑定孩子')
  // Settled against the clock at sending, not when the form was drawn. A picked day that has
  // passed meanwhile becomes today.
  const date = leaveDay(pickedDay, cloudDay(env.clock.now()))
  const reply = await parentApi.submitLeave(token, athleteId, date, session, reason.trim())
  return succeeded(reply, '提交失败').message || '已提交'
}

/** Such as 王浩宇 · 3月5日 上午. */
export function requestLine({ athleteName = '', date, session }: LeaveRequest, today: string): string {
  // `date` goes through `cloudDay` first, so that it has the same form as `today` and can equal
  // it, giving 今天.
  const line = `${athleteName} · ${prettyDate(cloudDay(date), today)}`
  // A missing session reads as a full day and gets no suffix.
  if (!session || session === 'full') return line
  // A session other than 'morning' is shown as the afternoon.
  return `${line} ${SESSION_LABELS[session === 'morning' ? session : 'afternoon']}`
}
