/*
 * Runs the account routes of a test cloud from registration and login to closing, password changes
 * and page tickets. Two helpers carry the common path: proof has a code sent and reads it back
 * through the cloud's controls, and signIn turns a login ticket into a session. Each test starts a
 * cloud of its own, but within a test the calls build on one another, so their order matters.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { otherTeacher, trialAccess } from '../../owners.ts'
import { bearer, type TestCloud, testCloud } from '../testing.ts'
import type { OpenedSession } from './sessions.ts'

const phone = '13900000009'
const password = 'a new password'

/**
 * Returns the fields that a credential form needs to spend a code. Each route spends codes under a
 * purpose of its own, so wish.purpose has to be that of the route the form is meant for.
 */
async function proof(
  { call, control }: TestCloud,
  wish: { phone: string; purpose: string; [more: string]: string },
) {
  const { data } = await call<{ challengeId: string }>('POST /auth/password/code', wish)
  return { phone: wish.phone, password, challengeId: data.challengeId, code: control.smsCode(wish.phone) }
}

/**
 * Login yields only a ticket; the second call trades it, with a choice of school, for a session.
 * The reply is returned whole, so that a test can check a refusal as well as a session.
 */
async function signIn(
  { call }: TestCloud,
  who: object,
  choice: object = { action: 'select', schoolId: 's1' },
) {
  const { data } = await call<{ loginTicket: string }>('POST /auth/password/login', who)
  return call<OpenedSession>('POST /auth/password/session', { loginTicket: data.loginTicket, ...choice })
}

test('a new teacher founds a school, cannot close as its last administrator, and leaves no secret on the disk', async () => {
  // The cloud writes to a real directory here because the last step searches its file.
  const dataDir = mkdtempSync(join(tmpdir(), 'cloud-test-'))
  onTestFinished(() => rmSync(dataDir, { recursive: true }))
  const cloud = await testCloud({ dataDir })
  const form = {
    ...(await proof(cloud, { phone, purpose: 'register' })),
    name: '王老师',
    agreementVersion: '2026-09-10',
  }
  const register = (changes: object) => cloud.call('POST /auth/password/register', { ...form, ...changes })
  // The code was sent to a different number, so it proves nothing about this one.
  expect(await register({ phone: '13900000008' })).toMatchObject({ code: 'CODE_INVALID' })
  // The invite is for teachers, so it is refused only after the code was spent and the account
  // added. The next call succeeds with the same code, which shows that a refused request leaves
  // nothing behind.
  expect(await register({ role: 'parent', inviteCode: trialAccess.schoolInvite })).toMatchObject({
    code: 'INVITE_INVALID',
  })
  expect(await register({})).toMatchObject({ success: true })
  // That registration went through, so its code is now spent.
  expect(await register({})).toMatchObject({ code: 'CODE_INVALID' })

  // The new account is a member of no school yet, so the default choice of s1 is refused.
  expect(await signIn(cloud, { phone, password })).toMatchObject({ code: 'SCHOOL_FORBIDDEN' })
  const { sessionToken } = (await signIn(cloud, { phone, password }, { action: 'create', name: '新苗小学' }))
    .data
  // The second part of the token is JSON in base64url, in which a teacher's role reads coach.
  expect(JSON.parse(Buffer.from(sessionToken.split('.')[1] ?? '', 'base64url').toString())).toMatchObject({
    role: 'coach',
  })
  // The founder is the new school's only administrator, and closing would leave it without one.
  expect(await cloud.call('POST /auth/password/close', { password }, bearer(sessionToken))).toMatchObject({
    code: 'SCHOOL_ADMIN_TRANSFER_REQUIRED',
  })
  const disk = readFileSync(join(dataDir, 'tables.jsonl'), 'utf8')
  for (const secret of [password, trialAccess.password, sessionToken, form.challengeId])
    expect(disk).not.toContain(secret)
})

test.each(['reset', 'recover', 'close'])(
  '%s ends all sessions of the account, and its old password',
  async (action) => {
    const cloud = await testCloud()
    const old = { phone: trialAccess.otherTeacherPhone, password: trialAccess.password }
    const token = bearer(cloud.control.tokenFor(otherTeacher))
    const recoveryTicket = cloud.control.recoveryTicket(old.phone)
    // Reset proves the number the account already has. Recover proves a new number and finds the
    // account by its ticket. Close needs the old password and no code.
    const forms: Record<string, object> = {
      reset: await proof(cloud, { phone: old.phone, purpose: 'reset' }),
      recover: { ...(await proof(cloud, { phone, purpose: 'recover', recoveryTicket })), recoveryTicket },
      close: { password: old.password },
    }
    expect(await cloud.call(`POST /auth/password/${action}`, forms[action], token)).toMatchObject({
      success: true,
    })
    expect(await cloud.call('GET /teams', undefined, token)).toMatchObject({ status: 401 })
    expect(await cloud.call('POST /auth/password/login', old)).toMatchObject({ code: 'LOGIN_INVALID' })
    // A call without a token goes out as the default caller, whose account is a different one and
    // must stay signed in.
    expect(await cloud.call('GET /teams')).toMatchObject({ status: 200 })
  },
)

test('a page ticket serves once and for 90 s, there are five a minute, and its session ends with that of the app', async () => {
  const { call, setTime } = await testCloud()
  const ask = () => call<{ ticket: string } | undefined>('POST /app-account/h5-ticket')
  const exchange = (ticket?: string) => call<OpenedSession>('POST /app-account/h5-exchange', { ticket })
  // Requests made at the same time count one by one, so these five use up the minute's allowance.
  const [first, second] = await Promise.all([ask(), ask(), ask(), ask(), ask()])
  expect(await ask()).toMatchObject({ status: 429 })

  const { data } = await exchange(first.data?.ticket)
  expect(data).toMatchObject({ role: 'teacher', accountId: 'a1', schoolId: 's1', user: { name: '陈岚' } })
  expect(await exchange(first.data?.ticket)).toMatchObject({ status: 401 })
  // The second ticket was never used, so only its age can be the reason for the refusal.
  setTime(Date.now() + 90_000)
  expect(await exchange(second.data?.ticket)).toMatchObject({ status: 401 })

  // Logout names only the app's session; the page's session was opened from it and has to end
  // along with it.
  await call('POST /app-link/logout')
  expect(await call('GET /teams', undefined, bearer(data.sessionToken))).toMatchObject({ status: 401 })
})
