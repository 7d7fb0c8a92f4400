/*
 * Ties parents to their children by a request that a teacher decides. A parent names a child,
 * which makes a pending binding, and the teacher's decision replaces its status and sends the
 * parent a message. The id of a binding is made from the parent's and the athlete's ids, so both
 * sides reach the same row. Parents also get a card for each child, with the attendance of the
 * week.
 */
import * as v from 'valibot'
import { cloudDay } from '../../../../src/kit/time/cloud-days.ts'
import { Refusal } from '../../../common/refusal.ts'
import { parentOwner } from '../../../owners.ts'
import { parent, teacher } from '../../accounts/guards.ts'
import { accounts } from '../../accounts/tables.ts'
import { id, text } from '../../ground/fields.ts'
import { type Family, found, route, type World } from '../../ground/route.ts'
import { type SchoolDb, schoolDb } from '../../ground/school-rows.ts'
import { marksOfPeriod, tally } from '../statistics.ts'
import { type Athlete, athletes } from '../tables.ts'
import { tellParent } from './messages.ts'
import { type Binding, bind, bindingId, bindings, childrenOf, requireChild } from './tables.ts'

const byName = v.strictObject({ name: text(60), className: v.optional(text(60)) })
const pair = v.strictObject({ parentId: id, athleteId: id })

/** The last word of a decision's path, what it makes of a request, and how the parent is told. */
export const DECISIONS = [
  ['approve', 'approved', '已通过'],
  ['reject', 'rejected', '未通过'],
] as const

export const bindingFamily: Family = {
  name: 'parent-bindings',
  routes: [
    route('GET /parent/children', { who: parent }, (call) => ({
      data: childrenOf(call).map((child) => cardOf(call.school, call.now, child)),
      pending: childrenOf(call, 'pending').map(labelsOf),
    })),

    route('POST /parent/bind', { who: parent, body: byName }, (call) => {
      // With no class given, className is compared with itself and the name alone decides. Two
      // athletes of one name in classes 1 and 2 are then ambiguous, while name and class 1
      // together find one child.
      const { school, account, body } = call
      const [child, namesake] = school(athletes).where(
        ({ name, className }) => name === body.name && className === (body.className ?? className),
      )
      if (namesake) throw new Refusal(409, 'NAME_AMBIGUOUS', '有同名学员，请填写班级或向教练索取邀请码')
      const athleteId = found(child, '没有找到这个孩子，请核对姓名和班级').id
      // Stops before bind, so that asking again does not turn an approved binding back into a
      // pending one.
      if (childrenOf(call).some((bound) => bound.id === athleteId)) {
        return { status: 'approved', message: '已绑定这个孩子' }
      }
      bind(school, account.id, athleteId, 'pending')
      return { status: 'pending', message: '已提交，等待教练审批' }
    }),

    route('POST /parent/unbind', { who: parent, body: v.strictObject({ athleteId: id }) }, (call) => {
      // requireChild runs before the removal, so a parent cannot unbind an athlete who is not
      // theirs.
      call.school(bindings).remove(bindingId(call.account.id, requireChild(call, call.body.athleteId).id))
      return {}
    }),

    route('GET /parent-bindings', { who: teacher }, (call) => ({
      data: call
        .school(bindings)
        .all()
        .flatMap((binding) => withNames(call, binding)),
    })),

    ...DECISIONS.map(([step, status, word]) =>
      route(`POST /parent-bindings/${step}`, { who: teacher, body: pair }, (call) => {
        // Built once for each entry of DECISIONS, so the paths end in 'approve' and 'reject'. Both
        // lookups come before the write: if the binding or the athlete is gone, no status changes
        // and no message is sent. A rejected request stays in the table with its new status.
        const { school, body } = call
        const binding = found(school(bindings).get(bindingId(body.parentId, body.athleteId)), '申请不存在')
        const { name } = found(school(athletes).get(body.athleteId), '学员不存在')
        school(bindings).put({ ...binding, status })
        tellParent(call, body.parentId, `绑定${name}的申请${word}`)
        return {}
      }),
    ),
  ],
  // Gives the sample parent the first athlete of the school, already approved. With no athletes in
  // the store nothing is bound.
  startData({ db }) {
    const school = schoolDb(db, parentOwner.workspaceId)
    const [child] = school(athletes).all()
    if (child) bind(school, parentOwner.accountId, child.id, 'approved')
  },
}

/** A request with the names of child and parent; none for an athlete who has been deleted. */
export function withNames<Request extends Binding>({ db }: World, request: Request) {
  const child = db(athletes).get(request.athleteId)
  // The result is a list so that flatMap in the caller drops such a request without a further
  // check.
  if (!child) return []
  const { name: athleteName, className, event } = child
  // parentName is undefined when the account no longer exists.
  return [{ ...request, athleteName, className, event, parentName: db(accounts).get(request.parentId)?.name }]
}

/**
 * For a pending request this is all the parent sees: no attendance and no word from the coach.
 */
const labelsOf = ({ id, name, className }: Athlete) => ({ id, name, className })

/** A session counts as scheduled once it has a mark. */
function cardOf(school: SchoolDb, now: number, child: Athlete): object {
  const week = marksOfPeriod(school, 'week', now).filter(({ athleteId }) => athleteId === child.id)
  // A day can have more than one mark; the last in the list stands for today.
  const today = week.filter(({ date }) => date === cloudDay(now)).at(-1)
  // Late counts as attended: 3 on time and 1 late in a total of 5 give 4 of 5. A week without
  // marks gives null and not 0 of 0.
  const { onTime, late, total } = tally(week)
  return {
    ...labelsOf(child),
    today: today ? { status: today.status, checkInTime: today.checkInTime } : null,
    weekStats: total > 0 ? { attended: onTime + late, scheduled: total } : null,
    coachComment: child.coachComment ?? '',
  }
}
