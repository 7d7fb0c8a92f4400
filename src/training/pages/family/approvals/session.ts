/*
 * Reads leave requests, sends the decision on one, and words its day and session for the screen.
 * Both calls pass their reply through succeeded, with a failure text of their own.
 */
import { listOf } from '../../../../kit/plain-data.ts'
import { cloudDay } from '../../../../kit/time/cloud-days.ts'
import type { LeaveRequest } from '../../../api/endpoints/leave-requests.ts'
import { SESSION_LABELS } from '../../../catalogue/attendance-schedule.ts'
import type { Training } from '../../../create-training.ts'
import { succeeded } from '../../../page-kit/replies.ts'

type Deps = Pick<Training, 'leaveRequestsApi'>

export const readLeaves = async ({ leaveRequestsApi }: Deps, status: 'pending' | 'decided') =>
  listOf(succeeded(await leaveRequestsApi.list(status), '请假申请加载失败').data)

export async function sendDecision({ leaveRequestsApi }: Deps, id: string, approve: boolean): Promise<void> {
  // Nothing of the reply is handed back, so the caller has to update or reread its lists.
  succeeded(await (approve ? leaveRequestsApi.approve(id) : leaveRequestsApi.reject(id)), '操作失败')
}

/** Such as 2026-03-05 全天. */
export function leaveTime({ date, session }: LeaveRequest): string {
  // Anything other than full or afternoon is worded as the morning, so an unexpected session still
  // gets a label.
  const part = session === 'full' ? '全天' : SESSION_LABELS[session === 'afternoon' ? session : 'morning']
  return `${cloudDay(date)} ${part}`
}
