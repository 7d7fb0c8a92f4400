import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { MHub } from '../../src/pe/m/hub/mhub-api.ts'
import { accounts, memberships } from '../../stand-ins/cloud/accounts/tables.ts'
import { trialAccess } from '../../stand-ins/owners.ts'
import { enterSchool, press, proveNumber, register, see, signIn } from '../support/account.ts'
import { openPairedPhone } from '../support/pairing.ts'
import { openPhone } from '../support/phone.ts'

declare const MHUB: MHub

const NEW_NUMBER = '13912345678'
const NEW_PASSWORD = 'on-the-track-7'

/**
 * Compares the path alone, so a query or hash on the address doesn't matter.
 */
const isAt = (page: Page, file: string) => page.waitForURL((url) => url.pathname === file)
/**
 * Copies both storages into one string, so that a single search covers keys and values alike.
 */
const stored = (page: Page) =>
  page.evaluate(() => JSON.stringify([{ ...localStorage }, { ...sessionStorage }]))
const moreSettings = (page: Page) => page.getByText('更多账号设置').tap()

test('a new teacher registers, founds a school, arrives where they wanted to, and takes a name', async () => {
  const phone = await openPhone({ as: 'app', state: 'signedOut', size: 'cheap' })
  const { page } = phone
  await phone.open('index.html')
  await page.getByText('手机先上课').tap()
  await page.getByText('我已阅读并同意以上说明').tap()
  await press(page, '我已了解，开始使用')
  await see(page, '你选了“手机先上课”')
  // count() doesn't wait, so this absence means something only because the line before has already
  // seen the page drawn.
  expect(await page.getByRole('link', { name: '返回我的' }).count()).toBe(0)

  await signIn(page, NEW_NUMBER, 'not-my-password')
  await see(page, '手机号或密码不正确')
  // After a refusal the number stays for another try, while the password field is emptied.
  expect([await page.inputValue('#pw-phone'), await page.inputValue('#pw-password')]).toEqual([
    NEW_NUMBER,
    '',
  ])

  await register(phone, { name: '林老师', number: NEW_NUMBER, password: NEW_PASSWORD })
  await page.getByLabel('新学校名称').fill('松涛小学')
  await press(page, '创建学校')
  await isAt(page, '/pe/m/local-roster.html')

  await phone.open('account.html#rename')
  // The page masks the middle of the number: 13912345678 keeps its first three and last four
  // digits and shows as 139****5678.
  await see(page, '139****5678')
  await page.getByLabel('新的显示名称').fill('林教练')
  await press(page, '保存名称')
  await see(page, '显示名称已更新')
  await phone.open('index.html')
  // The pattern leaves the words between the new name and 好 open, so the test doesn't depend on
  // which greeting is shown.
  await see(page, /林教练，.+好/)
  await phone.open('index.html?tab=me')
  // The name may also stand in hidden parts of the page, so the wait is narrowed to a visible
  // match.
  await page.getByText('松涛小学').filter({ visible: true }).first().waitFor()
  // Neither the number nor the password may remain in the browser's storage, even after
  // registering, signing in and renaming.
  expect(await stored(page)).not.toMatch(new RegExp(`${NEW_NUMBER}|${NEW_PASSWORD}`))
})

test('a lost password is reset, a lost number recovered; a school is joined by its code', async () => {
  const phone = await openPhone({ as: 'app', state: 'signedOut' })
  const { page, cloud, app } = phone
  // An address that begins with two slashes names another host. The path check near the end of
  // this test shows that signing in didn't follow it.
  await phone.open('account.html?returnTo=//evil.example')
  await see(page, '尚未关联教师账号')
  await press(page, '找回密码')
  await press(page, '短信重置密码')
  // This password serves the reset alone. The recovery below replaces both it and the number,
  // which is why the later sign-in uses NEW_NUMBER and NEW_PASSWORD.
  await proveNumber(phone, trialAccess.otherTeacherPhone, 'soon-lost-again')
  await press(page, '重置密码')
  await see(page, '密码已重置，请重新登录。')

  await press(page, '找回密码')
  await press(page, '申请人工恢复')
  // The ticket is issued for the old number, while the proof that follows is for the new one.
  // Together they move the account to the new number.
  await page.getByLabel('恢复凭证').fill(cloud.control.recoveryTicket(trialAccess.otherTeacherPhone))
  await proveNumber(phone, NEW_NUMBER, NEW_PASSWORD)
  await press(page, '恢复并换绑手机号')
  await see(page, '已恢复原账号和关联关系')

  // Has to be set before the sign-in, because the closing message must say that the account is
  // kept on this phone just temporarily.
  app.keepAccount('temporary')
  await signIn(page, NEW_NUMBER, NEW_PASSWORD)
  // A wrong code comes first, to show that the form stays usable and takes the right one without a
  // new sign-in.
  await page.getByLabel('学校邀请码').fill('NO-SUCH')
  await press(page, '按邀请码加入')
  await see(page, '邀请码无效')
  await page.getByLabel('学校邀请码').fill(trialAccess.schoolInvite)
  await press(page, '按邀请码加入')
  await see(page, '已进入学校，账号临时保存在本机。')
  expect(new URL(page.url()).pathname).toBe('/pe/m/account.html')
  // toMatchObject checks these two fields and ignores the rest of the snapshot.
  expect(await page.evaluate('peAccountPage.snapshot.account')).toMatchObject({
    accountId: 'a2',
    workspaceId: 's2',
  })
})

test('an old account comes by a link code, binds a number, and cannot close while it runs a school', async () => {
  const phone = await openPhone({ as: 'app', state: 'signedOut' })
  const { page, cloud } = phone
  // The clock is installed before the page opens, so that the page's timers are ones that runFor
  // can drive.
  await page.clock.install()
  await phone.open('account.html')
  await see(page, '尚未关联教师账号')
  await moreSettings(page)
  await press(page, '生成关联码')
  await see(page, '前完成确认')
  // Plays the other side of the link: the code is read off the screen and confirmed in the cloud,
  // and the page has to find that out by asking.
  cloud.control.confirmLink(await page.innerText('#link-code'))
  // Each try moves the page's clock on by 2.5 seconds and then reads the title. Four tries thus
  // give the page ten seconds of its own time, though they are just 400 ms apart in real time.
  const titleAfterPoll = () => page.clock.runFor(2500).then(() => page.innerText('#status-title'))
  await expect.poll(titleAfterPoll, { timeout: 15_000, interval: 400 }).toBe('已关联教师账号')

  await moreSettings(page)
  await press(page, '绑定手机号')
  await proveNumber(phone, NEW_NUMBER, NEW_PASSWORD)
  await press(page, '绑定旧账号')
  await see(page, '手机号已绑定原身份')
  await press(page, '注销账号')
  await page.getByLabel('当前密码').fill(NEW_PASSWORD)
  await page.getByText('我已了解上述影响').tap()
  await press(page, '确认注销账号')
  // The password is right and the effects are acknowledged, so the refusal comes from the school,
  // which would be left without an administrator.
  await see(page, '你仍是学校最后一名管理员')
  await press(page, '取消，保留账号')
  // Waits until the entry form has left the document, not merely until it is hidden.
  await page.locator('#pw-entry').waitFor({ state: 'detached' })
})

test('another school takes the password again, within five minutes, and survives a gap in the network', async () => {
  const phone = await openPhone({ as: 'app' })
  const { page, app } = phone
  await page.clock.install()
  await phone.open('account.html')
  await press(page, '切换学校')
  await press(page, '已核对，继续切换')
  await signIn(page, trialAccess.teacherPhone)
  await see(page, '不用更换手机号')
  // 301 seconds is one second past the five minutes. setSystemTime changes the date without firing
  // timers, so the expiry must be noticed when the school is entered.
  await page.clock.setSystemTime(Date.now() + 301_000)
  await enterSchool(page, '河湾小学')
  await see(page, '登录票据已过期，请重新登录。')

  // Puts the date back first, so that the new sign-in starts from the present and its ticket is
  // fresh.
  await page.clock.setSystemTime(Date.now())
  await signIn(page, trialAccess.teacherPhone)
  await see(page, '不用更换手机号')
  app.set('offline')
  await enterSchool(page, '河湾小学 · 老师')
  await see(page, '登录步骤未丢失')
  // With the network back, the school is entered without another signIn: the ticket obtained
  // before the gap must still count.
  app.set('teacher')
  await enterSchool(page, '河湾小学')
  await see(page, '已进入河湾小学，账号已安全保存在本机。')
  expect(app.state).toBe('otherSchool')
})

test('a parent is sent to the parents’ home, adds a school, and closes the account', async () => {
  const phone = await openPhone({ as: 'app', state: 'signedOut' })
  const { page, cloud } = phone
  // An empty page stands in for the parents' home, so the test can wait for the address, hash
  // included, without loading what lies there.
  await page.route('**/training/index.html', (route) => route.fulfill({ contentType: 'text/html', body: '' }))
  // An init script runs before the page's own scripts on each load, so the key is already there
  // when they first look.
  await page.addInitScript(() => localStorage.setItem('pe-m-onboarded', '1'))
  await phone.open('index.html')
  await press(page, '我是家长')
  await signIn(page, trialAccess.parentPhone)
  await enterSchool(page, '青禾小学')
  await page.waitForURL('**/training/index.html#/packages/parent/index')

  await phone.open('account.html')
  await press(page, '追加孩子的学校')
  await page.getByLabel('孩子邀请码').fill(trialAccess.otherChildInvite)
  await press(page, '追加学校')
  await see(page, '学校已追加')
  // Counts the rows in the cloud's table, because the message on the page alone wouldn't prove
  // that the second school was added beside the first.
  expect(
    cloud.withWorld(({ db }) => db(memberships).where(({ accountId }) => accountId === 'p1')),
  ).toHaveLength(2)

  await moreSettings(page)
  await press(page, '注销账号')
  await page.getByLabel('当前密码').fill(trialAccess.password)
  await page.getByText('我已了解上述影响').tap()
  await press(page, '确认注销账号')
  await see(page, '账号已注销，本机已退出。')
  // Closing marks the account and keeps its row: get still finds p1 afterwards.
  expect(cloud.withWorld(({ db }) => db(accounts).get('p1'))?.closed).toBe(true)
})

test('the next teacher gets neither the last one’s cloud session nor his waiting records', async () => {
  const phone = await openPairedPhone({ as: 'app', size: 'cheap' })
  const { page, cloud, computer } = phone
  // The computer must fall silent before the notes are submitted, otherwise they could be
  // delivered and nothing would be left waiting.
  computer.control.goSilent(true)
  await page.evaluate(async () => {
    const note = { version: 1, kind: 'summary', classId: '', className: '', date: '2026-09-07' }
    for (const text of ['一', '二', '三'])
      await MHUB.submit('class_note', { ...note, text }, null, undefined, true)
  })
  await phone.open('badges.html')
  await see(page, '已获得 3 / 12')
  // Returns pairs of key and value, so the later comparison covers what the records contain and
  // not just how many there are.
  const waiting = () =>
    page.evaluate(() => Object.entries(localStorage).filter(([key]) => key.includes('queue-item')))
  const his = await waiting()

  await phone.open('account.html')
  await press(page, '退出当前账号')
  await see(page, '本机有 3 条')
  await press(page, '已核对，继续切换')
  await see(page, '尚未关联教师账号')
  expect(await stored(page)).not.toContain('pe-teacher-session')
  await signIn(page, trialAccess.otherTeacherPhone)
  await enterSchool(page, '青禾小学')
  await press(page, '登录另一账号')
  await see(page, '切换前请核对连接页的待传记录和旧资料。')

  await phone.open('badges.html')
  await see(page, '已获得 0 / 12')
  // The cloud's log must hold exactly one read for each teacher, in this order. Opening the badges
  // page once more in this test would break the expectation.
  const reads = cloud.heard.filter(({ path }) => path.endsWith('/commerce/badges'))
  expect(reads.map(({ accountId }) => accountId)).toEqual(['a1', 'a2'])
  // Storage promises no useful order of keys, so both lists are sorted before they are compared.
  expect((await waiting()).sort()).toEqual(his.sort())
  expect(his).toHaveLength(3)
})

test('an app that is silent or says too much can be asked again; a plain browser has no account', async () => {
  const phone = await openPhone({ as: 'app' })
  const { page } = phone
  // The route calls whatever answer holds at that moment, so the test can change the reply
  // halfway. With undefined, the value drops out of the JSON and the page gets an empty object.
  let answer = (_id: number): object | undefined => undefined
  await page.route('**/phone-app/call', (route) =>
    route.fulfill({ json: { value: answer(route.request().postDataJSON().argument.id) } }),
  )
  await page.clock.install()
  await phone.open('account.html')
  await see(page, '正在检查账号状态')
  // Moves the page's clock by eight seconds, which is enough to reach its timeout without a real
  // wait.
  await page.clock.runFor(8000)
  await see(page, '操作响应超时，请重新检查。')
  const snapshot = {
    phase: 'signedOut',
    account: null,
    persistence: 'none',
    revokePending: false,
    errorCode: null,
  }
  // The id matches and the snapshot is well formed, so the extra token field is the one thing for
  // which the page can refuse this reply.
  answer = (id) => ({ id, ok: true, snapshot, token: 'one too many' })
  await press(page, '重新检查账号状态')
  await see(page, '账号状态暂不可用')
  await page.unroute('**/phone-app/call')
  await press(page, '重新检查账号状态')
  await see(page, '已关联教师账号')

  const browser = await openPhone({ as: 'browser' })
  await browser.open('account.html')
  await see(browser.page, '当前环境暂不支持教师账号')
})

test('a computer is allowed, and disabled only at the second press', async () => {
  const phone = await openPhone({ as: 'app' })
  const { page } = phone
  await phone.open('account.html')
  const open = page.getByRole('button', { name: '已连接的设备' })
  // Opened by keyboard, so that the last step can check that Escape gives the focus back to this
  // same button.
  await open.focus()
  await page.keyboard.press('Enter')
  const panel = page.getByRole('dialog', { name: '电脑连接' })
  // Shadows the imported helper on purpose of scope: these presses are confined to the dialog.
  const press = (name: string) => panel.getByRole('button', { name }).tap()
  await press('允许这台电脑')
  await panel.getByText('手机已允许，等待电脑完成确认').waitFor()
  await press('刷新请求与授权状态')
  await panel.getByText('手机已允许，等待电脑完成确认').waitFor()
  // The first refresh still finds the computer unconfirmed; the second finds it authorised. Both
  // presses are therefore needed.
  await press('刷新请求与授权状态')
  // Exact, because a looser match could also be met by a longer text containing these words.
  await panel.getByText('已授权', { exact: true }).waitFor()
  await press('停用这台电脑')
  await press('确认停用')
  await panel.getByText('暂时没有待确认的电脑。请先在电脑软件中发起连接。').waitFor()
  await page.keyboard.press('Escape')
  expect(await open.evaluate((button) => button === document.activeElement)).toBe(true)
})
