/*
 * Has a teacher confirm which phone number their account belongs to, and tells the client whether
 * that is still due. The confirmation takes a code, the number and a password, which become the
 * credentials of an account without a password and must match those of any other.
 */
import * as v from 'valibot'
import { Refusal } from '../../common/refusal.ts'
import { type Family, route } from '../ground/route.ts'
import { passwordFits } from '../ground/secrets.ts'
import { table } from '../ground/store.ts'
import { setCredentials } from './credentials.ts'
import { newPassword, phone } from './fields.ts'
import { anyTeacher } from './guards.ts'
import { spendSmsCode } from './sms-codes.ts'

const NOTICE_VERSION = 1

/** The id is the account's. */
const phoneLinks = table<{ id: string }>('phone-link')

/**
 * Another notice version, or preserveRecords other than true, fails here, before a code is spent.
 */
const wish = v.strictObject({
  phone,
  password: newPassword,
  code: v.string(),
  challengeId: v.string(),
  noticeVersion: v.literal(NOTICE_VERSION),
  preserveRecords: v.literal(true),
})

/** A coach confirms that the training account is that of a phone number. A password that exists is never replaced. */
export const phoneLinkFamily: Family = {
  name: 'phone-link',
  routes: [
    route('GET /auth/password/training-link', { who: anyTeacher }, ({ db, account }) => ({
      data: {
        noticeVersion: NOTICE_VERSION,
        required: !db(phoneLinks).get(account.id),
        phone: account.phone,
      },
    })),

    route('POST /auth/password/training-link', { who: anyTeacher, body: wish }, (call) => {
      const { db, account, body } = call
      spendSmsCode(call, 'bind', body)
      // Only this branch writes credentials, and it refuses a number that another teacher's
      // account holds. The others just compare.
      if (!account.password) setCredentials(call, account, body)
      else if (account.phone !== body.phone)
        throw new Refusal(409, 'ACCOUNT_CONFLICT', '账号已使用另一个手机号')
      else if (!passwordFits(body.password, account.password))
        throw new Refusal(422, 'LOGIN_INVALID', '原密码不正确')
      // Reached only if nothing above refused. The account's id is the key, so confirming again
      // leaves one row.
      db(phoneLinks).put({ id: account.id })
      return { data: { linked: true, recordsPreserved: true } }
    }),
  ],
}
