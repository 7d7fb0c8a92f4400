import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { MHub } from '../../src/pe/m/hub/mhub-api.ts'
import { openPairedPhone } from '../support/pairing.ts'
import { photoOf, pick, sizeOf } from '../support/photos.ts'

declare const MHUB: MHub

const PATIENT = { timeout: 40_000 }

const names = (page: Page) => page.locator('.roster-list b').allTextContents()

test.each(['app', 'browser'] as const)(
  'in the %s: find a student, look at her, and come back to the same place',
  async (as) => {
    const phone = await openPairedPhone({ as, size: as === 'app' ? 'phone' : 'cheap' })
    const { page } = phone
    const search = page.getByLabel('搜索学生名册')
    await phone.open('roster.html?c=七年级2班&cid=c702')
    await page.getByLabel('选择班级').selectOption('id:c503')
    await page.getByRole('button', { name: 'G', exact: true }).waitFor()
    await page.getByRole('button', { name: 'G', exact: true }).tap()
    await expect.poll(() => names(page), PATIENT).toEqual(['高子昂', '郭家乐', '高雨彤', '郭悦然'])
    await page.getByText('郭悦然').tap()
    await page.getByRole('heading', { name: '郭悦然' }).waitFor()
    await page.goBack()
    await expect.poll(() => names(page), PATIENT).toEqual(['高子昂', '郭家乐', '高雨彤', '郭悦然'])

    await search.fill('zzx')
    await expect.poll(() => names(page), PATIENT).toEqual(['张子轩', '张梓轩', '张紫萱'])
    await page.evaluate(async () => {
      const row = { student_uid: 'stu-50326', name: '张紫萱', rule_id: 'own', rule_name: '表扬', delta: 7 }
      const rows = [{ ...row, at: new Date().toISOString() }]
      const batch = { className: '五年级3班', classId: 'c503', date: MHUB.localDate(), sid: 'point-1', rows }
      await MHUB.submit('points', batch)
    })
    await expect.poll(() => phone.computer.received()[0]?.state, PATIENT).toBe('committed')
    await page.evaluate(() => MHUB.getConfig(true).then(() => undefined))
    await page.getByText('张紫萱').tap()
    await page.getByRole('heading', { name: '张紫萱' }).waitFor()
    // She was on leave at the class's one roll call.
    expect(await page.locator('.student-tiles dd').allTextContents()).toEqual([
      '0/1',
      '7',
      expect.any(String),
    ])
    await page.getByLabel('返回学生名册').tap()
    await expect.poll(() => names(page), PATIENT).toEqual(['张子轩', '张梓轩', '张紫萱'])
    expect(await search.inputValue()).toBe('zzx')
  },
)

test('three photos in a row arrive, with a refresh during each; a changed class ends the fourth', async () => {
  const phone = await openPairedPhone({ as: 'app' })
  const { page, computer } = phone
  await phone.open('roster.html?c=五年级3班&cid=c503')
  const camera = page.getByRole('button', { name: '给学生拍头像' })
  const photo = await photoOf(page, 4000, 3000)
  const inCamera = () => phone.leave().then(phone.comeBack)
  const refresh = () => page.evaluate(() => MHUB.getConfig().then(() => undefined))

  for (const [at, name] of ['王浩宇', '李梓涵', '张子轩'].entries()) {
    await pick(camera, photo, inCamera)
    const choice = page.getByRole('dialog').getByText(name)
    await choice.waitFor()
    await refresh()
    await choice.tap()
    await expect.poll(() => computer.received()[at]?.state, PATIENT).toBe('committed')
  }
  await refresh()
  await expect.poll(() => page.locator('.roster-list img').count(), PATIENT).toBe(3)
  expect(await sizeOf(page, computer.received()[2]?.data['dataUrl'])).toEqual([280, 210])

  await pick(camera, { ...photo, buffer: Buffer.from('no picture') })
  await page.getByText('这张照片读不出来，请换一张').waitFor()
  await page.getByRole('button', { name: '知道了' }).tap()

  await pick(camera, photo)
  await page.getByRole('dialog').waitFor()
  computer.school.students.shift()
  await refresh()
  await page.getByRole('dialog').getByText('刘宇轩').tap()
  await page.getByText('班级已切换').waitFor()
  expect(computer.received().map(({ type }) => type)).toEqual(['avatar', 'avatar', 'avatar'])
})

test('the student page keeps a photo for later without the network, and refuses one of a namesake', async () => {
  const phone = await openPairedPhone({ as: 'browser' })
  const { page, computer } = phone
  phone.expectError(/ERR_INTERNET_DISCONNECTED/)
  const change = page.getByRole('button', { name: '换头像' })
  await phone.open('student.html?uid=stu-50325')
  await change.tap()
  await page.getByRole('alert').getByText('本班有同名学生').waitFor()

  await phone.open('student.html?uid=stu-50301')
  await change.waitFor()
  await page.context().setOffline(true)
  await pick(change, await photoOf(page, 400, 300))
  await page.getByAltText('学生头像').waitFor()
  await page.context().setOffline(false)
  await expect.poll(() => computer.received()[0]?.data['key'], PATIENT).toBe('stu-50301')
})
