import { expect, test } from 'vitest'
import { memberships } from '../../stand-ins/cloud/accounts/tables.ts'
import { otherSchool, otherTeacher, parentOwner, trialAccess } from '../../stand-ins/owners.ts'
import { openPhone, type Phone } from '../support/phone.ts'
import { linkByCode, openTraining, shownPage, vaultOpen } from '../support/training.ts'

test('a parent links on the coach’s phone by a code, and nothing of the coach is left', async () => {
  const phone = await openTraining('/pages/training/index', { size: 'cheap' })
  const { page } = phone
  await phone.goTo('/packages/appLink/index?role=parent')
  await linkByCode(phone, parentOwner)

  await shownPage(page, '/packages/parent/index').getByText('王浩宇').waitFor()
  // Counted over the whole page and not just the shown one, so a coach's page left behind in the
  // background would be found too. The wait above has to come first, or a count of 0 would prove
  // nothing.
  expect(await page.getByText('家长审批').count()).toBe(0)
  expect(await page.getByText('已保存到本机').count()).toBe(0)
  const stored = await page.evaluate(() => ({ ...localStorage }))
  expect(stored['pe-app-active-role']).toBe('parent')
  // Looks for the keys and not their values: even an emptied entry of the coach would fail.
  expect(['authUser', 'authSchools', 'currentSchoolId'].filter((key) => key in stored)).toEqual([])

  await shownPage(page)
    .getByText(/^班级能量罐/)
    .waitFor()
  await page.getByRole('button', { name: /请假申请/ }).tap()
  const leaves = shownPage(page, '/packages/parent/leaves/index')
  await expect.poll(() => leaves.getByRole('button', { name: '提交申请' }).isEnabled()).toBe(true)
})

test('a visitor reads the terms, and is asked to link only after agreeing', async () => {
  const phone = await openPhone({ as: 'browser', insecure: false, cloud: true, size: 'cheap' })
  const { page } = phone
  await phone.open('/training/index.html#/pages/home/index')
  // The first try without the tick is turned away with a request to read the terms. The same
  // visitor then reads, comes back, ticks the box and gets through.
  await page.getByRole('button', { name: '我是教练员' }).tap()
  await page.getByText('请先阅读并勾选同意协议').waitFor()
  await page.getByRole('button', { name: '隐私政策' }).tap()
  await page.getByRole('heading', { name: '六、联系方式' }).waitFor()
  await page.goBack()
  await page.getByRole('checkbox').check()
  await page.getByRole('button', { name: '进入管理' }).tap()
  await page.getByRole('button', { name: '生成关联码' }).waitFor()
})

test('the phone link takes a fresh code and the account’s own password', async () => {
  const phone = await openTraining('/packages/phoneLink/index', { size: 'cheap' })
  const { page, cloud } = phone
  const shown = shownPage(page)
  // Pressed twice on purpose. The first press checks code and password and brings up the request
  // to confirm; the second, after the tick, makes the link.
  const bind = () => shown.getByRole('button', { name: '验证并关联' }).tap()
  await shown.getByRole('button', { name: '获取验证码' }).tap()
  await shown.getByRole('button', { name: /秒后重发/ }).waitFor()
  // The code exists once the page has asked for it, so this has to follow the countdown that shows
  // the request went through.
  await shown.getByLabel('短信验证码').fill(cloud.control.smsCode(trialAccess.teacherPhone))
  await shown.getByLabel('澜跃登录密码').fill(trialAccess.password)
  await bind()
  await shown.getByText('请确认关联澜跃并保留双方原记录').waitFor()
  await shown.getByRole('checkbox').check()
  await bind()
  await shown.getByText('已关联手机号：138****0001').waitFor()
  // The whole store is searched as one text, so the password is found under whatever key it might
  // have been kept.
  expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toContain(trialAccess.password)
  await shown.getByRole('button', { name: '继续使用青禾练伴' }).tap()
  await shownPage(page, '/pages/attendance/index').waitFor()
  await vaultOpen(page)
})

/** The code that the second school's owner would hand to a colleague. */
async function inviteToOtherSchool({ cloud }: Phone): Promise<string> {
  // Turns the members of the second school into owners before the invitation is requested in the
  // name of `otherSchool`. put writes a whole row, so the other fields are copied along.
  cloud.withWorld(({ db }) => {
    for (const one of db(memberships).where(({ schoolId }) => schoolId === otherSchool.workspaceId))
      db(memberships).put({ ...one, role: 'owner' })
  })
  // Asked from the test process and not from the page, so the phone's storage and its open page
  // are not touched.
  const reply = await fetch(`${cloud.origin}/api/schools/${otherSchool.workspaceId}/invite`, {
    method: 'POST',
    headers: { authorization: `Bearer ${cloud.control.tokenFor(otherSchool)}` },
  })
  return (await reply.json()).data.code
}

test.each(['a typed code', 'a shared link'])('in a browser a colleague joins a school by %s', async (way) => {
  const phone = await openPhone({ as: 'browser', insecure: false, cloud: true, size: 'cheap' })
  const { page } = phone
  const code = await inviteToOtherSchool(phone)
  async function join(typed: string): Promise<void> {
    await page.getByLabel('邀请码').fill(typed)
    await page.getByRole('button', { name: '加入学校' }).tap()
  }

  // The shared link carries code and school in the address, and linking the account is then enough
  // to join. For a typed code this is an empty string, which sends the test through the form
  // below.
  const invitation = way === 'a shared link' ? `?invite=${code}&sid=${otherSchool.workspaceId}` : ''
  await phone.open(`/training/index.html#/packages/school/index${invitation}`)
  await linkByCode(phone, otherTeacher)
  if (!invitation) {
    // The reply needs the cross-origin header, or the browser would withhold it and the page would
    // see a broken connection, not a refusal.
    const refusal = { json: { success: false }, headers: { 'access-control-allow-origin': '*' } }
    await page.route('**/schools/join', (call) => call.fulfill(refusal), { times: 1 })
    await join(code)
    await page.getByText('加入失败').waitFor()
    // The second try types the code in lower case and must be accepted all the same.
    await join(code.toLowerCase())
  }
  await shownPage(page, '/pages/attendance/index').waitFor()
  expect(await page.evaluate(() => ({ ...localStorage }))).toMatchObject({
    currentSchoolId: expect.stringContaining(otherSchool.workspaceId),
  })
})
