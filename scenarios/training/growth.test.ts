/*
 * Fills the cloud's tables with marks and scores whose sums are known, then checks the figures on
 * the growth tab and the size of the report picture. The rows are written before the page
 * concerned opens, so it has to get them from the cloud.
 */
import { expect, test } from 'vitest'
import { cloudDay } from '../../src/kit/time/cloud-days.ts'
import { athletes, marks } from '../../stand-ins/cloud/training/tables.ts'
import { openTraining, shownPage, trainingPhone, vaultOpen } from '../support/training.ts'

test('the growth tab counts the marks of team and class, and says what it could not read', async () => {
  const phone = await openTraining('/pages/training/index', { team: '田径队' })
  const { page, cloud } = phone
  const shown = shownPage(page)
  cloud.withWorld(({ db, now }) => {
    for (const [place, { id, schoolId }] of db(athletes).all().slice(0, 4).entries()) {
      // One of the four is absent and three are on time, hence 3 of 4 below.
      const status = place === 0 ? 'absent' : 'on_time'
      db(marks).add({
        schoolId,
        athleteId: id,
        date: cloudDay(now),
        session: 'morning',
        status,
        checkInTime: null,
      })
    }
  })
  // Cut before the tab opens, so that its first read fails and the retry has something to mend.
  await phone.cutCloud(true)
  await phone.goTo('/pages/analysis/index')
  await shown.getByText('比赛数据加载失败，下拉刷新重试（本地待上传 0 条仍保留）').waitFor()
  await phone.cutCloud(false)
  await shown.getByRole('button', { name: '点此重试' }).tap()
  await shown.getByText('准时与迟到 3 人次 / 已记录 4 人次（含请假）').waitFor()

  await phone.leave()
  await phone.comeBack()
  await shown.getByText('已同步').waitFor()
  await shown.getByRole('button', { name: /准时 3/ }).tap()
  await shown.getByText('没到 1').waitFor()
  // The marks must not follow into this class: its own count is empty.
  await shown.getByRole('button', { name: '九年级1班', exact: true }).tap()
  await shown.getByText('该时段暂无签到记录').waitFor()
})

test('eleven improved athletes in three events make a picture of 375 by 988', async () => {
  const phone = await trainingPhone({ size: 'cheap' })
  const { page, cloud, app } = phone
  cloud.withWorld(({ db }) => {
    const all = db(athletes).all()
    // Takes the first athletes of an event and gives them a starting score to have improved from.
    const some = (event: string, count: number, initialScore: number) =>
      all
        .filter((athlete) => athlete.event === event)
        .slice(0, count)
        .map((athlete) => ({ ...athlete, initialScore }))
    const improved = [...some('sprint', 5, 17), ...some('distance', 3, 240), ...some('jump', 3, 3.5)]
    // Empties the table, so that only the 5 + 3 + 3 = 11 chosen ones are in the report. They were
    // copied out beforehand.
    db(athletes).removeWhere(() => true)
    for (const athlete of improved) db(athletes).put(athlete)
  })
  await phone.launch('/packages/report/index')
  await vaultOpen(page)
  await expect
    .poll(() =>
      shownPage(page)
        .getByText(/^\+\d+\.\d\d%$/)
        .count(),
    )
    .toBe(11)

  // The cancelled picture must not be among the files taken; the list below holds just one.
  app.files.cancelNext()
  await page.getByRole('button', { name: '分享战报图' }).tap()
  await page.getByText('已取消').waitFor()
  await page.getByRole('button', { name: '生成并保存战报图' }).tap()
  await page.getByText('文件已保存').waitFor()
  const scale = Math.min(3, await page.evaluate(() => devicePixelRatio))
  // A PNG keeps its width at byte 16 and its height at byte 20. With a pixel ratio of 2 they are
  // 750 and 1976; above 3 the scale stays at 3.
  expect(
    app.files.taken.map(({ fileName, bytes }) => [fileName, bytes.readUInt32BE(16), bytes.readUInt32BE(20)]),
  ).toEqual([['澜跃成长战报.png', 375 * scale, 988 * scale]])
})
