import { expect, test } from 'vitest'
import { cloudDay, DAY_MS } from '../../src/kit/time/cloud-days.ts'
import { pushDevices } from '../../stand-ins/cloud/training/parents/messages.ts'
import { leaves } from '../../stand-ins/cloud/training/parents/tables.ts'
import { athletes, marks } from '../../stand-ins/cloud/training/tables.ts'
import { openTraining, shownPage, type TrainingPhone, trainingPhone, vaultOpen } from '../support/training.ts'

const HOME = '/packages/parent/index'
const LEAVES = '/packages/parent/leaves/index'
const APPROVALS = '/packages/parent/approvals/index'
const MESSAGES = '/packages/notifications/index'
/**
 * Replies that a test makes up itself need this header, or the browser would keep them from a page
 * of another origin.
 */
const CORS = { 'access-control-allow-origin': '*' }

/**
 * Gives undefined when no athlete has the name; with equal names the first row wins.
 */
const athleteId = ({ cloud }: TrainingPhone, name: string) =>
  cloud.withWorld(({ db }) => db(athletes).find((athlete) => athlete.name === name)?.id)

/**
 * Asks the cloud from the test itself with a token from its control, so the page neither sends
 * this request nor sees the code before it is typed.
 */
async function inviteCode(phone: TrainingPhone, name: string): Promise<string> {
  const { origin, control } = phone.cloud
  const reply = await fetch(`${origin}/api/athletes/${athleteId(phone, name)}/parent-invite`, {
    method: 'POST',
    headers: { authorization: `Bearer ${control.tokenFor()}` },
  })
  return (await reply.json()).data.code
}

/**
 * Puts a pending leave for today, by the cloud's own clock, straight into the table. An unknown
 * name is stored as an empty athleteId instead of failing here.
 */
function askLeave(phone: TrainingPhone, name: string): void {
  const request = { schoolId: 's1', parentId: 'p1', athleteId: athleteId(phone, name) ?? '', reason: '' }
  phone.cloud.withWorld(({ db, now }) =>
    db(leaves).add({ ...request, date: cloudDay(now), session: 'full', status: 'pending' }),
  )
}

/** The pets come last, and what stands below them moves down: a tap before that may miss. */
const homeStands = ({ page }: TrainingPhone) =>
  shownPage(page, HOME)
    .getByText(/^班级能量罐/)
    .waitFor()

/** Bindings stand above the leaves, and may come after them. */
const bindingsStand = ({ page }: TrainingPhone) =>
  shownPage(page, APPROVALS).getByRole('heading', { name: '已处理', exact: true }).waitFor()

/** The cloud forgets the tickets that it has counted. */
async function handPhoneTo(phone: TrainingPhone, who: 'teacher' | 'parent', route: string): Promise<void> {
  phone.cloud.restart()
  // The person changes before the launch, so that the route is opened as the new one.
  phone.app.set(who)
  await phone.launch(route)
}

test('a parent binds two children and asks for leave, and the coach decides', async () => {
  const phone = await openTraining(HOME, { state: 'parent', size: 'cheap' })
  const { page, cloud } = phone
  const shown = shownPage(page)
  const tap = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).first().tap()
  const tomorrow = cloudDay(Date.now() + DAY_MS)

  await homeStands(phone)
  await tap('绑定其他孩子')
  // The code is typed in lower case and the child's card must still appear.
  await page.getByLabel('邀请码').fill((await inviteCode(phone, '李梓涵')).toLowerCase())
  await tap('绑定')
  await shown.getByRole('button', { name: /李梓涵/ }).waitFor()
  await tap('绑定其他孩子')
  await tap(/按孩子姓名绑定/)
  await page.getByLabel('孩子姓名').fill('张子轩')
  await tap('提交（等待教练审批）')
  await shown.getByRole('heading', { name: '等待教练审批' }).waitFor()

  await tap(/请假申请/)
  await tap('李梓涵')
  await tap(/^今天/)
  // The calendar opens at the month of today. When tomorrow is the first of a month, its button is
  // there only after one step forward.
  if (tomorrow.endsWith('-01')) await tap('下个月')
  await tap(tomorrow)
  await tap('半天')
  await shown.getByLabel('请假原因').fill('看牙医')
  // The first press fails on the cut connection. The second one is made without filling in
  // anything again, so it works only if the form has kept the day, the half day and the reason.
  await phone.cutCloud(true)
  await tap('提交申请')
  await page.getByText('网络连接失败').waitFor()
  await phone.cutCloud(false)
  await tap('提交申请')
  await shown.getByText('待审批', { exact: true }).waitFor()
  // The reason is emptied only by a request that went through.
  expect(await shown.getByLabel('请假原因').inputValue()).toBe('')

  // This child's binding still waits for the coach, so the cloud refuses the page with 403.
  await phone.goTo(`/packages/parent/child/index?id=${athleteId(phone, '张子轩')}`)
  phone.expectError(/403/)
  await shown.getByText('尚未绑定这个孩子').waitFor()

  // The launch names the parents' home page, but a teacher has to end up on the approvals.
  await handPhoneTo(phone, 'teacher', HOME)
  await shownPage(page, APPROVALS).getByText('原因：看牙医').waitFor()
  await bindingsStand(phone)
  await vaultOpen(page)
  // tap takes the first button of that name, which is the binding's as long as one is pending.
  // Only when that list is empty does the same name mean the leave.
  await tap('通过')
  await shown.getByText('暂无待处理的绑定申请').waitFor()
  // The test answers this one press itself, with a reply that arrives but reports failure. The
  // cloud never hears of it, so the leave is still pending for the next press.
  await page.route('**/approve', (call) => call.fulfill({ json: { success: false }, headers: CORS }), {
    times: 1,
  })
  await tap('通过')
  await page.getByText('操作失败').waitFor()
  await tap('通过')
  await shown.getByRole('heading', { name: '请假已处理' }).waitFor()
  // The approved half day becomes one mark, for the morning. Matching against an array compares
  // its length too, so a second mark on that day would fail.
  expect(cloud.withWorld(({ db }) => db(marks).where(({ date }) => date === tomorrow))).toMatchObject([
    { athleteId: athleteId(phone, '李梓涵'), session: 'morning', status: 'leave' },
  ])

  await handPhoneTo(phone, 'parent', HOME)
  await homeStands(phone)
  await tap(/张子轩/)
  await shown.getByText('张子轩的成长报告').waitFor()
  await tap('返回')
  await tap(/请假申请/)
  await shown.getByText('已通过', { exact: true }).waitFor()
  await tap('返回')
  await tap('消息')
  await shown.getByText(`李梓涵 ${tomorrow} 的请假申请已通过`).waitFor()
  await tap('标为已读')
  await shown.getByRole('button', { name: '已读', exact: true }).waitFor()
  await tap('查看孩子')
  // Holding for 700 ms is the long press that offers 解绑; a short tap on the card opens the child's
  // report, as above.
  await shown.getByRole('button', { name: /张子轩/ }).click({ delay: 700 })
  await tap('解绑')
  await page.getByText('已解绑').waitFor()
})

test('a parent who starts out of reach stays on the page, and needs one ticket for all pages', async () => {
  const phone = await trainingPhone({ state: 'parent', size: 'cheap' })
  const { page, cloud, app } = phone
  const submit = shownPage(page, LEAVES).getByRole('button', { name: '提交申请' })
  // Both connections are cut before the launch, so that the page starts without an account, and
  // both are restored before the retry.
  app.reachCloud(false)
  await phone.cutCloud(true)
  await phone.launch(LEAVES)
  await shownPage(page, LEAVES).getByText('暂时没连上家长账号').waitFor()
  expect(await submit.isDisabled()).toBe(true)
  app.reachCloud(true)
  await phone.cutCloud(false)
  await page.getByRole('button', { name: '立即重试' }).tap()
  await expect.poll(() => submit.isEnabled()).toBe(true)

  phone.expectError(/403/)
  for (let id = 1; id <= 6; id++) {
    await phone.goTo(`/packages/parent/child/index?id=${id}`)
    await shownPage(page).getByText('尚未绑定这个孩子').waitFor()
  }
  // One exchange has to serve the leaves page and the six child pages. A page that fetched a
  // ticket of its own would raise the count.
  expect(cloud.heard.filter(({ path }) => path.endsWith('/h5-exchange'))).toHaveLength(1)
})

test('a leave that is asked for as the session ends stays typed, and is sent by the next press', async () => {
  const phone = await openTraining(HOME, { state: 'parent', size: 'cheap' })
  const { page, cloud } = phone
  const shown = shownPage(page)
  phone.expectError(/401/)
  await homeStands(phone)
  await shown.getByRole('button', { name: '绑定其他孩子' }).tap()
  await page.getByLabel('邀请码').fill(await inviteCode(phone, '李梓涵'))
  await page.getByRole('button', { name: '绑定', exact: true }).tap()
  // The new child's card moves down what stands below it.
  await shown.getByRole('button', { name: /李梓涵/ }).waitFor()
  await shown.getByRole('button', { name: /请假申请/ }).tap()
  const submit = shownPage(page, LEAVES).getByRole('button', { name: '提交申请' })
  await expect.poll(() => submit.isEnabled()).toBe(true)
  const reason = shownPage(page, LEAVES).getByLabel('请假原因')
  await reason.fill('看牙医')
  const links = () => cloud.heard.filter(({ path }) => path.endsWith('/h5-exchange')).length
  const before = links()
  // Only requests after this mark count for readAnew; the read from when the page opened would
  // satisfy it otherwise.
  const heardBefore = cloud.heard.length
  cloud.control.expireSessions('pages')
  await submit.tap()
  await page.getByText('登录或学校已变化，请返回当前页面核对').waitFor()
  await expect.poll(links).toBe(before + 1)
  // The covered home page reads anew as well, but only this one reads the requests.
  const readAnew = () =>
    cloud.heard
      .slice(heardBefore)
      .some(({ method, path, accountId }) => accountId && method === 'GET' && path === '/parent/leaves')
  // The typed reason is checked only after the new read has been made and the button is back,
  // since that renewal is what could wipe the field.
  await expect.poll(readAnew).toBe(true)
  await expect.poll(() => submit.isEnabled()).toBe(true)
  expect(await reason.inputValue()).toBe('看牙医')
  await submit.tap()
  await shown.getByText('待审批', { exact: true }).waitFor()
  const asked = cloud.withWorld(({ db }) => db(leaves).where((leave) => leave.reason === '看牙医'))
  // The refused press left no row behind, and the second one wrote exactly one.
  expect(asked).toHaveLength(1)

  await phone.leave()
  // The status changes while the page is away, so 已通过 can appear only if coming back makes it read
  // again.
  for (const leave of asked) cloud.withWorld(({ db }) => db(leaves).put({ ...leave, status: 'approved' }))
  await phone.comeBack()
  await shown.getByText('已通过', { exact: true }).waitFor()
})

test('an approval whose reply was lost is on the page before anything can be decided again', async () => {
  const phone = await trainingPhone()
  const { page, cloud } = phone
  askLeave(phone, '王浩宇')
  askLeave(phone, '李梓涵')
  await phone.launch(APPROVALS)
  const shown = shownPage(page, APPROVALS)
  await shown.getByText('请假审批 · 2 条待处理').waitFor()
  await bindingsStand(phone)
  await vaultOpen(page)

  // The promise runs its function at once, so answer is the real resolve before the route is set.
  // Reads of the list wait until it is called, and later ones pass straight through.
  let answer = () => {}
  const answered = new Promise<void>((resolve) => {
    answer = resolve
  })
  await page.route('**/leave-requests?*', (call) => answered.then(() => call.fallback()))
  // The cloud carries out the approval and only its reply is lost. The page must read the list to
  // learn that, and this read is being held.
  cloud.control.dropNextReply()
  phone.expectError(/ERR_CONNECTION_RESET/)
  const approve = shown.getByRole('button', { name: '通过' })
  await approve.first().tap()
  await page.getByText('网络连接失败').waitFor()
  // The other leave is locked as well while the list is unknown.
  expect(await approve.last().isDisabled()).toBe(true)
  answer()
  await shown.getByText('请假审批 · 1 条待处理').waitFor()
  await shown.getByRole('heading', { name: '请假已处理' }).waitFor()
  // The lost reply did not undo the approval, and nothing approved the second leave.
  expect(cloud.withWorld(({ db }) => db(leaves).where(({ status }) => status === 'approved'))).toHaveLength(1)

  await phone.leave()
  askLeave(phone, '张子轩')
  await phone.comeBack()
  await shown.getByText('请假审批 · 2 条待处理').waitFor()
})

test('a decision that is answered after a change of school shows nothing', async () => {
  const phone = await trainingPhone()
  const { page } = phone
  askLeave(phone, '王浩宇')
  // Does nothing until the press reaches the route, which replaces it with the real reply.
  let answer = () => Promise.resolve()
  await page.route('**/approve', (call) => {
    answer = () => call.fulfill({ json: { success: true }, headers: CORS })
  })
  await phone.launch(APPROVALS)
  await bindingsStand(phone)
  await vaultOpen(page)
  await shownPage(page).getByRole('button', { name: '通过' }).tap()

  phone.app.set('otherSchool')
  await phone.goTo(`/packages/appLink/index?returnTo=${APPROVALS}`)
  await shownPage(page, APPROVALS).getByText('暂无待处理的请假申请').waitFor()
  // The wait is set up before the reply is given, or the response could pass unnoticed.
  await Promise.all([page.waitForResponse('**/approve'), answer()])
  await vaultOpen(page)
  // count looks once without waiting, so it has to come after the late reply.
  expect(await page.getByText(/已通过|已变化|王浩宇/).count()).toBe(0)
})

test('push is switched off again when the cloud does not register the device', async () => {
  const phone = await openTraining(MESSAGES, { state: 'parent' })
  const { page, cloud, app } = phone
  async function switchOn(outcome: string): Promise<void> {
    await page.getByRole('button', { name: '开启本机通知' }).tap()
    await page.getByRole('button', { name: '同意开启' }).tap()
    await shownPage(page).getByText(outcome).waitFor()
  }
  const registered = () => cloud.withWorld(({ db }) => db(pushDevices).all().length)

  app.appPush.failNext('PERMISSION_DENIED')
  await switchOn('尚未允许通知，请在系统设置中开启')

  phone.expectError(/503/)
  cloud.control.failNext(503, '/parent/notifications/device')
  await switchOn('云端这次没有处理')
  // Phone and cloud are compared as a pair. After the failed registration push must be off again,
  // not left on with no device row behind it.
  expect([app.appPush.enabled(), registered()]).toEqual([false, 0])

  await switchOn('通知服务已登记')
  expect([app.appPush.enabled(), registered()]).toEqual([true, 1])
  await page.getByRole('button', { name: '关闭本机通知' }).tap()
  await shownPage(page).getByText('本机通知已关闭').waitFor()
  expect([app.appPush.enabled(), registered()]).toEqual([false, 0])
})
