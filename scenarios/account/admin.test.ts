/*
 * Walks through the administrator's console as it appears inside the workbench's frame: signing in
 * with a key, paging, handling feedback and standards, and losing access again. The key lives in
 * the cloud's settings, so changing it there invalidates a console that is already open.
 */
import { expect, test } from 'vitest'
import { openPhone } from '../support/phone.ts'

const KEY = 'key-of-this-test'

test('the console opens only inside the workbench, with the key, and until the workbench signs out', async () => {
  const phone = await openPhone({ as: 'browser', cloud: true })
  const { page, cloud, computer } = phone
  // The wrong and the outdated key are answered with 401, which the browser reports as an error.
  phone.expectError(/status of 401/)
  cloud.settings.adminKey = KEY
  const notices: string[] = []
  // Once a listener is attached, Playwright leaves dialogs to it, and an unanswered one would
  // block the page. The messages are kept in order for the check below.
  page.on('dialog', (dialog) => {
    notices.push(dialog.message())
    void dialog.accept()
  })
  await phone.open('admin.html')
  await page.getByText('此入口仅限指定管理员').waitFor()
  expect(await page.getByLabel('管理员密钥').count()).toBe(0)

  await page.route('**/training/index.html', (route) => route.fulfill({ contentType: 'text/html', body: '' }))
  await page.goto(computer.workbenchAddress)
  await page.getByRole('button', { name: '管理员台' }).tap()
  // A frame locator looks the frame up anew at each use, so these helpers still work after the
  // console is closed and reopened.
  const framed = page.frameLocator('iframe')
  const see = (text: string) => framed.getByText(text).first().waitFor()
  const press = (name: string) => framed.getByRole('button', { name }).first().tap()
  const login = async (key: string) => {
    await framed.getByLabel('管理员密钥').fill(key)
    await press('进入')
  }
  await login('wrong')
  await see('管理员密钥不正确，请重新输入')
  await login(KEY)
  // Fifteen people fill a page, so the twenty here leave five for the second.
  await see('第 1 页 · 15 人')
  await press('下一页')
  await see('第 2 页 · 5 人')
  await press('上一页')
  await see('第 1 页 · 15 人')

  await framed.getByRole('tab', { name: '用户反馈' }).tap()
  // Found as text, which shows that the markup in this feedback was not turned into an element.
  await see('<img src=x onerror=alert(1)>')
  await press('标记已读')
  await expect.poll(() => framed.getByRole('button', { name: '标记已读' }).count()).toBe(2)
  await framed.getByRole('tab', { name: '标准审核' }).tap()
  await press('甲市体育中考标准')
  await press('⬆ 转正')
  await expect.poll(() => framed.getByText('已转正').count()).toBe(2)
  await see('220→20；230→18；240→16；250→14；260→12')

  // The console is still signed in with the old key. Its next action fails, raises the third
  // notice and brings back the login form.
  cloud.settings.adminKey = 'a newer key'
  await press('清除存疑')
  await login('a newer key')
  await see('【示例】乙市')
  expect(notices).toEqual(['已标记为已读', '已转正', '管理员密钥已失效，请重新登录'])
  expect(await page.frames()[1]?.evaluate('PE_MY_WORKBENCH.read()')).toMatchObject({
    teacher: { schoolName: '青禾小学' },
    local: { classes: 0, pending: 0 },
  })

  await page.getByRole('combobox').selectOption('未登录')
  await see('此入口仅限指定管理员')
  // Both keys of this test contain the word "key", so one search covers them.
  expect(
    await page.evaluate(() => JSON.stringify([{ ...sessionStorage }, { ...localStorage }])),
  ).not.toContain('key')

  await page.getByRole('combobox').selectOption({ index: 0 })
  await page.getByRole('button', { name: '训练' }).tap()
  await page.getByRole('button', { name: '管理员台' }).tap()
  await see('请输入管理员密钥')
  // The key is right this time; the account's missing permission alone causes the refusal.
  await page.getByLabel('管理员权限').uncheck()
  await login('a newer key')
  await see('当前账号没有管理员访问权限，请重新登录指定账号。')
})
