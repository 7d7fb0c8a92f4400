/*
 * Takes leave requests from parents through to a teacher's decision. A parent's request is checked
 * against their approved children, the current day and earlier leaves, then stored as pending. A
 * teacher's decision changes the status once, books the attendance if the leave is approved, and
 * sends the parent a message. Both lists come from the same helper and differ in the test they
 * pass to it.
 */
import * as v from 'valibot'
import { cloudDay } from '../../../../src/kit/time/cloud-days.ts'
import { dayRangeUtc8 } from '../../../../src/training/catalogue/utc8-dates.ts'
import { Refusal } from '../../../common/refusal.ts'
import { type AtSchool, parent, teacher } from '../../accounts/guards.ts'
import { day, id, text } from '../../ground/fields.ts'
import { type Family, found, route, type World } from '../../ground/route.ts'
import { bookByHand } from '../attendance.ts'
import { athletes } from '../tables.ts'
import { DECISIONS, withNames } from './bindings.ts'
import { tellParent } from './messages.ts'
import { childrenOf, type Leave, leaves, requireChild } from './tables.ts'

const wish = v.strictObject({
  athleteId: id,
  date: day,
  session: v.picklist(['full', 'morning', 'afternoon']),
  reason: v.optional(text(200)),
})
const filter = v.strictObject({ status: v.optional(v.picklist(['pending', 'decided'])) })

export const leaveFamily: Family = {
  name: 'leaves',
  routes: [
    route('POST /parent/leaves', { who: parent, body: wish }, (call) => {
      const { school, now, account, body } = call
      requireChild(call, body.athleteId)
      // Leave for today is still accepted, since only a day before the cloud's current one is
      // refused.
      if (body.date < cloudDay(now)) throw new Refusal(422, 'INPUT_INVALID', '不能为已经过去的日期请假')
      // Pending and approved leaves block a new one, whichever parent sent them; a rejected one
      // leaves the slot free to be asked for again.
      if (school(leaves).find((earlier) => earlier.status !== 'rejected' && overlaps(earlier, body))) {
        throw new Refusal(409, 'LEAVE_EXISTS', '这个时段已经提交过请假')
      }
      school(leaves).add({ ...body, reason: body.reason ?? '', parentId: account.id, status: 'pending' })
      return { message: '已提交，等待教练审批' }
    }),

    route('GET /parent/leaves', { who: parent }, (call) => {
      // The parent must have sent the leave and still have an approved binding to the athlete, so
      // a leave drops out of this list once the binding is gone.
      const bound = new Set(childrenOf(call).map((child) => child.id))
      return {
        data: listed(call, (leave) => leave.parentId === call.account.id && bound.has(leave.athleteId)),
      }
    }),

    route('GET /leave-requests', { who: teacher, query: filter }, (call) => {
      const wanted = call.query.status
      // Approved and rejected leaves both fall under 'decided'. Without a status in the query, no
      // leave is filtered out.
      const stageOf = ({ status }: Leave) => (status === 'pending' ? 'pending' : 'decided')
      return { data: listed(call, (leave) => !wanted || stageOf(leave) === wanted) }
    }),

    ...DECISIONS.map(([step, status, word]) =>
      route(`POST /leave-requests/:id/${step}`, { who: teacher }, (call) => {
        const leave = found(call.school(leaves).get(call.params.id), '请假申请不存在')
        // A decision is final. Without this check a second one could book the attendance again or
        // contradict the message already sent.
        if (leave.status !== 'pending') throw new Refusal(409, 'LEAVE_DECIDED', '这条申请已经处理过了')
        const { athleteId, date } = leave
        // The name is needed for the message, and looking it up before the write leaves the
        // request pending if the athlete is gone.
        const { name } = found(call.school(athletes).get(athleteId), '学员不存在')
        call.school(leaves).put({ ...leave, status })
        if (status === 'approved') {
          for (const session of halfDaysOf(leave)) bookByHand(call, { athleteId, date, session }, 'leave')
        }
        tellParent(call, leave.parentId, `${name} ${date} 的请假申请${word}`)
        return {}
      }),
    ),
  ],
}

type Span = Pick<Leave, 'athleteId' | 'date' | 'session'>

const halfDaysOf = ({ session }: Span) =>
  session === 'full' ? (['morning', 'afternoon'] as const) : [session]

/**
 * Compares by half days: 'full' and 'morning' share the morning and overlap, while 'morning' and
 * 'afternoon' on the same day do not.
 */
const overlaps = (one: Span, other: Span) =>
  one.athleteId === other.athleteId &&
  one.date === other.date &&
  halfDaysOf(one).some((half) => halfDaysOf(other).includes(half))

/** The newest first. On the wire a day is its first instant. */
function listed(call: World & AtSchool, test: (leave: Leave) => boolean): object[] {
  return call
    .school(leaves)
    .where(test)
    .flatMap((leave) => withNames(call, leave))
    .map((leave) => ({ ...leave, date: dayRangeUtc8(leave.date).start }))
    .reverse()
}
