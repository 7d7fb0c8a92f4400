/*
 * Lists open accounts for the operator by offset and limit, and fills up the accounts table at the
 * start so that there is more than one page.
 */
import * as v from 'valibot'
import { accounts } from '../accounts/tables.ts'
import { queryNumber } from '../ground/fields.ts'
import { type Family, route } from '../ground/route.ts'
import { operator } from './guard.ts'

/** More than one page of the console. */
const USERS_AT_START = 20

const page = v.strictObject({
  limit: v.optional(queryNumber(1), '20'),
  offset: v.optional(queryNumber(), '0'),
})

export const userFamily: Family = {
  name: 'users',
  routes: [
    route(
      'GET /admin/dashboard/users',
      { who: operator, query: page },
      ({ db, query: { limit, offset } }) => {
        const open = db(accounts).where(({ closed }) => !closed)
        // Picks three fields by name, so the stored password hash stays out of the reply.
        const users = open.slice(offset, offset + limit).map(({ id, role, phone }) => ({ id, role, phone }))
        return { data: { summary: { total_users: open.length }, users } }
      },
    ),
  ],
  startData({ db }) {
    // Counts on from the accounts already there, closed ones included: with 3 present it adds
    // numbers 4 to 20, with 20 or more none.
    for (let count = db(accounts).all().length + 1; count <= USERS_AT_START; count++) {
      const phone = String(13_800_000_100 + count)
      db(accounts).add({ role: 'teacher', name: `示例老师${count}`, phone, password: null, closed: false })
    }
  },
}
