/*
 * Covers what needs the device itself: fingers on the glass, the picture chooser and saving a
 * file. The roster test changes the cloud's table behind the page's back and so can tell a real
 * reading from a mere redraw; the profile test reads the bytes that the app was given to save.
 */
import { expect, test } from 'vitest'
import { athletes } from '../../stand-ins/cloud/training/tables.ts'
import { fingersOn, middleOf } from '../support/fingers.ts'
import { photoOf } from '../support/photos.ts'
import { openTraining, shownPage } from '../support/training.ts'

test('on the roster a pull reads anew, and a long press asks before it deletes', async () => {
  const { page, cloud } = await openTraining('/pages/roster/index', { size: 'cheap' })
  const fingers = await fingersOn(page)
  const named = (name: string) => cloud.withWorld(({ db }) => db(athletes).where((one) => one.name === name))
  await page.getByText('王浩宇').waitFor()
  // A point on the screen, not an element, so it still serves after the athlete's name has
  // changed.
  const card = await middleOf(page, '.roster-card:has-text("王浩宇")')
  cloud.withWorld(({ db }) => {
    for (const one of db(athletes).where(({ name }) => name === '王浩宇'))
      db(athletes).put({ ...one, name: '王新宇' })
  })

  await fingers.down(0, card)
  // Pulls down in three moves, to 120 pixels below the start, and the finger stays down until the
  // page offers to refresh. The check for a dialog afterwards shows that a pull is not taken for a
  // long press.
  for (const down of [30, 60, 120]) await fingers.move(0, { ...card, y: card.y + down })
  await page.getByText('松开刷新').waitFor()
  await fingers.up(0)
  await page.getByText('王新宇').waitFor()
  expect(await page.getByRole('dialog').count()).toBe(0)

  // The question opens under the finger, which answers nothing when it is lifted.
  await fingers.down(0, card)
  const question = page.getByRole('dialog', { name: '删除确认' })
  await question.waitFor()
  await fingers.up(0)
  await question.getByRole('button', { name: '确定' }).tap()
  await page.getByText('已删除', { exact: true }).waitFor()
  // Asks the cloud and not the page, so the athlete is really gone and not just hidden.
  expect(named('王新宇')).toEqual([])
})

test('a coach chooses a picture of their own, and saves the year’s scores as the cloud wrote them', async () => {
  const { page, app } = await openTraining('/pages/profile/index', { size: 'cheap' })
  const tap = (name: string | RegExp) => page.getByRole('button', { name }).last().tap()
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), tap('更换头像')])
  await chooser.setFiles(await photoOf(page, 1200, 900))
  await page.getByText('头像更新成功').waitFor()
  await shownPage(page).locator('.coach-card img').waitFor()

  await tap('添加工具')
  await tap('导出成绩表格')
  await tap('按年')
  await tap('跳组')
  await tap(/^导出 \d{4} 年成绩表格/)
  await page.getByText('文件已保存').waitFor()
  const [sheet] = app.files.taken
  expect(sheet?.fileName).toMatch(/^成绩表_\d{4}年\.csv$/)
  const text = Buffer.from(sheet?.bytes ?? []).toString()
  // The file begins with a byte order mark, by which spreadsheet programs recognise UTF-8 and show
  // the Chinese text properly.
  expect(text).toMatch(/^\uFEFF/)
  // The export was limited to 跳组, so the table has 跳远 in it but not this athlete.
  expect(text).not.toContain('王浩宇')
  expect(text).toContain('跳远')
})
