/*
 * Follows the badges page through a failed read, wearing a badge, a lost network, a cloud restart
 * and an expired session, checking that a repeated read recovers.
 */
import { expect, test } from 'vitest'
import { press, see } from '../support/account.ts'
import { openPhone } from '../support/phone.ts'

test('a badge is worn and stays so; a failed read can be repeated, and a refused session leads to the guide', async () => {
  const phone = await openPhone({ as: 'app' })
  const { page, cloud, app } = phone
  // Set before the page opens, so that its first read is the one that fails.
  cloud.control.failNext(500, '/commerce/badges')
  await phone.open('account.html#badges')
  await see(page, '徽章暂时读取失败')
  await press(page, '重新读取')
  await see(page, '已获得 3 / 12')
  // An image that is missing or broken has a natural width of 0, so this proves that it really
  // loaded.
  await expect.poll(() => page.evaluate(() => document.images[0]?.naturalWidth)).toBeGreaterThan(0)
  await press(page, '体测数据官')
  await see(page, '已佩戴「体测数据官」')

  app.set('offline')
  await press(page, '训练领航员')
  await see(page, '连不上服务器，请检查网络后重试。')
  app.set('teacher')
  // The badge must survive both a restart of the cloud and a reload, so it can't rest on the
  // page's memory.
  cloud.restart()
  await page.reload()
  await see(page, '佩戴：体测数据官')

  cloud.control.expireSessions('pages')
  await page.reload()
  await see(page, '云端登录已过期，请重新连接后再查看徽章。')
  await page.getByRole('link', { name: '查看账号设置' }).waitFor()
  await press(page, '重新读取')
  await see(page, '佩戴：体测数据官')
})
