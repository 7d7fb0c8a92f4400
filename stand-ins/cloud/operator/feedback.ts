/*
 * Lets the operator list feedback, newest first, and mark single items as read. Both routes work
 * on one numbered table, which the start data fills with samples.
 */
import * as v from 'valibot'
import { DAY_MS } from '../../../src/kit/time/cloud-days.ts'
import { queryNumber } from '../ground/fields.ts'
import { type Family, found, route } from '../ground/route.ts'
import { numberedTable } from '../ground/store.ts'
import { operator } from './guard.ts'

interface Feedback {
  id: number
  type: string
  content: string
  /** The part of the product that it is about. */
  plate: string
  is_read: 0 | 1
  created_at: string
}

const feedback = numberedTable<Feedback>('feedback')

const filter = v.strictObject({
  limit: v.optional(queryNumber(1, 500), '50'),
  is_read: v.optional(queryNumber(0, 1)),
})

const samples: [type: string, plate: string, content: string, isRead: 0 | 1][] = [
  ['question', '账号', '换了手机号，原来的账号怎么找回？', 1],
  ['complaint', '点名', '操场上信号差，等了很久才传到电脑。', 0],
  ['suggestion', '体测', '希望成绩能按小组导出。\n最好也能按项目筛选。', 0],
  ['bug', '', '备注里粘贴了 <img src=x onerror=alert(1)> 之后，保存按钮没有反应。', 0],
]

export const feedbackFamily: Family = {
  name: 'feedback',
  routes: [
    route('GET /feedback', { who: operator, query: filter }, ({ db, query }) => {
      // Without `is_read` in the query each row is compared with itself and so matches. A 0 still
      // filters, because `??` replaces only null and undefined.
      const matching = db(feedback).where(({ is_read }) => is_read === (query.is_read ?? is_read))
      // `where` gives a new array, so reversing it in place leaves the table alone. `total` counts
      // the matches before the limit cuts them.
      return { items: matching.reverse().slice(0, query.limit), total: matching.length }
    }),

    route('PUT /feedback/:id/read', { who: operator }, ({ db, params }) => {
      const { id, is_read } = db(feedback).put({
        ...found(db(feedback).get(params.id), '没有这条反馈'),
        is_read: 1,
      })
      return { id, is_read }
    }),
  ],
  startData({ db, now }) {
    for (const [at, [type, plate, content, is_read]] of samples.entries()) {
      // With four samples the first is dated four days back and the last one day, so insertion
      // order is also date order.
      const created_at = new Date(now - (samples.length - at) * DAY_MS).toISOString()
      db(feedback).add({ type, plate, content, is_read, created_at })
    }
  },
}
