/*
 * Tests the account page as a whole on a simulated phone, app and clock, and two of its parts, the
 * reading of the way on and the form checks, by direct calls. The page tests share one helper that
 * opens the page over a stored cloud session and moves the clock so that the first replies arrive.
 * They then look at what a user or the next page would notice: addresses, kept records, hints and
 * the card on show.
 */
import { expect, test } from 'vitest'
import type { SharedStore } from '../../../../kit/env/env.ts'
import { signedIn, testApp, testPhone } from '../../../../kit/env/test-env.ts'
import { readTrainingReturn } from './onward.ts'
import { checkForm, type Filled } from './password/checks.ts'
import { createAccountPage } from './session.ts'

/**
 * Built from a signed-in snapshot, so that it differs from one in the phase and the account alone.
 */
const nobody = { ...signedIn('a1', 's1'), phase: 'signedOut', account: null }
const cloudSession = JSON.stringify({ token: 't', schoolId: 's1', accountId: 'a1' })

/**
 * The stored cloud session belongs to a1 at s1, so a test decides by its snapshot whether the
 * owner matches. The clock has to move after the start, or the app's first reply would still be
 * out.
 */
async function openPage(app = testApp(), search = '') {
  const phone = testPhone({ app, local: { 'pe-teacher-session': cloudSession } })
  const tab = phone.openTab({ address: `https://localhost/pe/m/account.html${search}` })
  const page = createAccountPage(tab.env, undefined)
  page.start()
  await phone.clock.advance(10)
  return { phone, tab, page }
}

// The long route comes to 18 + 495 = 513 characters and is refused for its length, since the same
// path with a short query is accepted.
test.each([
  ['/pages/home/index?team=1', 'teacher'],
  ['/packages/parent/leaves/index', 'parent'],
  ['/packages/notifications/index', 'parent'],
  ['/packages/parent/other/index', undefined],
  ['/packages/agreement/index', undefined],
  ['/pages/a/b/c/index', undefined],
  ['/pages/home/index?x=#y', undefined],
  [`/pages/home/index?${'x'.repeat(495)}`, undefined],
  ['//evil.example', undefined],
])('the way on to %s is for %s', (route, role) => {
  expect(readTrainingReturn(route)?.role).toBe(role)
})

// An account in the snapshot is not enough to go on: offline has one too, yet the teacher stays on
// this page.
test.each([
  ['signedIn', ['https://localhost/training/index.html#/pages/home/index']],
  ['offline', []],
])('in the phase %s a teacher goes on to %j', async (phase, addresses) => {
  const app = testApp({ snapshot: { ...signedIn('a1', 's1'), phase } })
  expect((await openPage(app, '?returnTo=/pages/home/index')).tab.addresses).toEqual(addresses)
})

// The account is null in both the booting row and the nobody row. Only the phase tells them apart:
// an app that still starts has not yet said who is signed in, so the session must stay.
test.each([
  ['its own teacher', signedIn('a1', 's1'), true],
  ['an app that still starts', { ...nobody, phase: 'booting' }, true],
  ['nobody', nobody, false],
  ['another school', signedIn('a1', 's2'), false],
  ['another teacher', signedIn('a2', 's1'), false],
])('the cloud session under %s', async (_, snapshot, stays) => {
  const { phone } = await openPage(testApp({ snapshot }))
  expect(phone.storage.has('pe-teacher-session')).toBe(stays)
})

test.each<[string, (local: SharedStore) => unknown]>([
  ['a record that cannot be read', (local) => local.set('pe-m-queue-item:q-1', '{"qid":')],
  ['a storage that is denied', (local) => Object.assign(local, { denied: () => true })],
])('before a switch, %s is not counted as no record', async (_, spoil) => {
  // The page is spoilt after it has opened, so the start runs on healthy storage and the review
  // alone meets the trouble.
  const { tab, page } = await openPage()
  spoil(tab.env.local)
  page.switchCheck.review(() => undefined)
  expect(page.switchCheck.asked.value?.note).toContain('暂时无法核对')
})

// The reply succeeds but carries a1 at s2, which is not the account that asked. The refusal must
// come before the name is stored, hence the look at the storage as well as the hint.
test('a name whose reply shows another school is not kept', async () => {
  const auth = { role: 'teacher', action: 'name', outcome: 'success', name: '王老师' }
  const password = () => ({ snapshot: { ...signedIn('a1', 's2'), auth } })
  const { phone, page } = await openPage(testApp({ methods: { password } }))
  page.rename.typed.value = '王老师'
  page.rename.save()
  await phone.clock.advance(10)
  expect(page.rename.hint.value?.text).toBe('当前账号或学校已切换，请核对后重试')
  expect(phone.storage.has('pe-m-display-name')).toBe(false)
})

// The reply takes 5 ms and the clock moves by 10 after the thaw, so a late reply has time to land
// and would show up in the card or the form.
test('a page that was left comes back with a teacher’s empty form, whatever was out', async () => {
  const auth = { outcome: 'success', schools: [], expiresAt: Number.MAX_SAFE_INTEGER }
  const methods = { password: () => ({ snapshot: { ...nobody, auth } }) }
  const { phone, tab, page } = await openPage(testApp({ snapshot: nobody, methods, replyMs: 5 }), '#parent')
  const { form, card } = page.password
  form.type('phone', '13800000003')
  form.type('password', 'long enough now')
  form.submit()
  tab.freeze()
  tab.thaw()
  await phone.clock.advance(10)
  expect([card.value, form.state.value.role, form.state.value.typed]).toEqual([
    'entry',
    'teacher',
    { phone: '' },
  ])
})

// The limit counts bytes, not characters: 密 takes three in UTF-8, so 42 of them make 126 and pass,
// while 43 make 129 and are refused.
test.each<[string, Partial<Filled>, Filled['typed'], string | undefined]>([
  ['blanks around the number', {}, { phone: ' 13800000001 ' }, undefined],
  ['a number with 12', {}, { phone: '12800000001' }, '请输入正确的 11 位手机号。'],
  ['a code for another number', {}, { phone: '13800000002' }, '请先获取本手机号的短信验证码。'],
  ['126 bytes', {}, { password: '密'.repeat(42) }, undefined],
  ['129 bytes', {}, { password: '密'.repeat(43) }, '密码至少 10 位（不超过 128 字节），请重新设置。'],
  ['a teacher’s old password', { mode: 'login' }, { password: 'short' }, undefined],
  ['a parent’s short one', { mode: 'login', role: 'parent' }, { password: 'short' }, '请填写原账号密码。'],
  ['no child', { mode: 'register', role: 'parent' }, { name: '王' }, '请填写老师分享的孩子邀请码。'],
])('a form with %s', (_, form, typed, refusal) => {
  // The base form passes, and a row overrides just what it tests. The code was sent to this
  // number, which is why a row that types another number is asked to fetch a new code.
  const phone = '13800000001'
  const checked = checkForm({
    mode: 'reset',
    role: 'teacher',
    ticked: true,
    challenge: { id: 'c', phone },
    typed: { phone, password: '0123456789', code: '123456', ...typed },
    ...form,
  })
  expect('refusal' in checked ? checked.refusal : undefined).toBe(refusal)
})
