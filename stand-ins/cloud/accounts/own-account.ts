/*
 * Lets signed-in people change their name and picture, lets a parent add a school, and closes
 * accounts. The guard hands each route the caller's account row, and a change is written back as
 * an altered copy of it. Closing makes all its checks before the first write, then empties the
 * row, removes the memberships and shuts the account out.
 */
import * as v from 'valibot'
import { Refusal } from '../../common/refusal.ts'
import { text } from '../ground/fields.ts'
import { dropPicture, keepPicture, picture } from '../ground/media.ts'
import { type Family, route } from '../ground/route.ts'
import { passwordFits } from '../ground/secrets.ts'
import type { Db } from '../ground/store.ts'
import { shutOut } from './credentials.ts'
import { role } from './fields.ts'
import { parent, signedIn } from './guards.ts'
import { acceptInvite } from './schools.ts'
import { type Account, accounts, isAdministrator, memberships } from './tables.ts'

/**
 * A role may be sent along, which the strict form would otherwise refuse; the account itself comes
 * from the session.
 */
const renaming = v.strictObject({ role, name: text(64) })
const newName = v.strictObject({ name: text(64) })
const newAvatar = v.strictObject({ file: picture })
const childInvite = v.strictObject({ role, inviteCode: text(64) })
const closing = v.strictObject({ role, password: v.string() })

/** What a signed-in person does with their account. */
export const ownAccountFamily: Family = {
  name: 'own-account',
  routes: [
    route(
      'POST /auth/password/name',
      { who: signedIn, body: renaming },
      ({ db, account, body: { name } }) => {
        db(accounts).put({ ...account, name })
        return { data: { name } }
      },
    ),

    route('PUT /auth/profile', { who: signedIn, body: newName }, ({ db, account, body }) => {
      // The strict form admits nothing but a name, so the spread cannot touch other fields of the
      // account.
      db(accounts).put({ ...account, ...body })
      return {}
    }),

    route('POST /auth/avatar', { who: signedIn, body: newAvatar }, ({ db, account, body }) => {
      // Uses the address in the row as it was read, before the put below replaces it.
      dropPicture(db, account.avatarUrl ?? null)
      const { avatarUrl } = db(accounts).put({ ...account, avatarUrl: keepPicture(db, body.file) })
      return { data: { avatarUrl } }
    }),

    route('POST /auth/password/add-school', { who: parent, body: childInvite }, ({ db, account, body }) => ({
      data: { schoolId: acceptInvite(db, account, body.inviteCode) },
    })),

    route('POST /auth/password/close', { who: signedIn, body: closing }, ({ db, account, body }) => {
      // Without a password there is nothing to confirm the closing with.
      if (!account.password) throw new Refusal(409, 'PASSWORD_REQUIRED', '请先绑定手机号并设置密码')
      if (!passwordFits(body.password, account.password))
        throw new Refusal(403, 'LOGIN_INVALID', '密码不正确')
      // Has to run while the memberships exist, since the answer is read from them.
      if (isLastAdministrator(db, account)) {
        throw new Refusal(409, 'SCHOOL_ADMIN_TRANSFER_REQUIRED', '请先交接学校管理权限')
      }
      // The row stays, marked as closed, but gives up its phone number, which another account can
      // then take.
      db(accounts).put({ ...account, name: '', phone: null, password: null, closed: true })
      db(memberships).removeWhere(({ accountId }) => accountId === account.id)
      shutOut(db, account)
      return {}
    }),
  ],
}

/**
 * True if even one school would be left without an administrator. If A and B administer s1 and A
 * alone s2, sharedElsewhere holds only s1 for A, so s2 decides and A cannot close; B can. An
 * account that administers no school gets false.
 */
function isLastAdministrator(db: Db, account: Account): boolean {
  const posts = db(memberships).where(isAdministrator)
  const sharedElsewhere = new Set(
    posts.filter((post) => post.accountId !== account.id).map((post) => post.schoolId),
  )
  return posts.some(({ accountId, schoolId }) => accountId === account.id && !sharedElsewhere.has(schoolId))
}
