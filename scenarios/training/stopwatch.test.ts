/*
 * Plays two rounds of the full-page stopwatch from start to booking and compares the cloud's table
 * with the order in which athletes were tapped. start begins a round, bindInOrder gives laps to
 * athletes and notes the ends of their ids, and bookedSince reads the records from the cloud's own
 * database. Both rounds are interrupted on purpose, by relaunches, a lost reply or a cut cloud, so
 * they pass when the laps survive and none is booked twice.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { records } from '../../stand-ins/cloud/training/tables.ts'
import { openTraining, shownPage, type TrainingPhone } from '../support/training.ts'

const STOPWATCH = '/packages/stopwatch/index'

const button = (page: Page, name: string | RegExp) => shownPage(page).getByRole('button', { name })
const says = (page: Page, text: string | RegExp) => shownPage(page).getByText(text).first().waitFor()
const agree = (page: Page) => page.getByRole('dialog').getByRole('button', { name: '确定' }).tap()

/**
 * The lower bound keeps records from before the test out of the comparison.
 */
const bookedSince = ({ cloud }: TrainingPhone, since: number) =>
  cloud.withWorld(({ db }) => db(records).where(({ date }) => date >= since))

async function start(page: Page): Promise<void> {
  await says(page, '本轮准备24人')
  await button(page, '重新读取').waitFor({ state: 'detached' })
  await button(page, '左侧开始计时').tap()
  await page.waitForTimeout(150)
}

/** Gives the ends of the ids that were tapped. */
async function bindInOrder(page: Page, count: number): Promise<string[]> {
  const tapped: string[] = []
  for (let place = 0; place < count; place++) {
    // The buttons come in pairs per place and the second is the athlete: places 0, 1 and 2 take
    // buttons 1, 3 and 5.
    const name = shownPage(page)
      .locator('.stopwatch-runners button')
      .nth(2 * place + 1)
    tapped.push((await name.innerText()).slice(-6))
    await name.tap()
  }
  return tapped
}

test('a heat of eight: laps by finger and key, a reload, a lost reply, and eight records', async () => {
  const began = Date.now()
  const phone = await openTraining(STOPWATCH, { team: '田径队', size: 'cheap' })
  const { page, app, cloud } = phone
  phone.expectError(/ERR_(EMPTY_RESPONSE|FAILED|CONNECTION)/)
  await start(page)
  const startedBy = Date.now()
  for (let lap = 0; lap < 4; lap++) await button(page, '左侧计次').tap()
  await page.getByText('已保存到本机', { exact: true }).waitFor()
  await phone.launch(STOPWATCH)
  await says(page, '本次计次（4次）')
  await says(page, '音量键：减键计次；加键结束')

  await button(page, '选择计时项目').tap()
  await says(page, '音量键未接管')
  // The keys are let go while a dialog is open, so this up press must not end the round.
  app.push({ event: 'volumeKey', key: 'up' })
  await page.getByRole('dialog').getByRole('button', { name: '取消' }).tap()
  await says(page, '音量键：减键计次；加键结束')
  const pressedAfter = Date.now()
  for (let lap = 0; lap < 4; lap++) app.push({ event: 'volumeKey', key: 'down' })
  await says(page, '本次计次（8次）')
  await button(page, '右侧结束计时').tap()
  const tapped = await bindInOrder(page, 8)
  await button(page, /^100米/)
    .first()
    .tap()

  let sent = 0
  let lockedMeanwhile = false
  await page.route('**/api/records', async (route) => {
    // Counts POSTs alone. Records 1 and 2 are answered, the third is booked but its reply is lost,
    // and the save stops with 5 unsent. After the retry 3 are saved, and the second save books the
    // other 5.
    if (route.request().method() === 'POST' && ++sent === 3) {
      lockedMeanwhile = await button(page, /^左侧/).isDisabled()
      cloud.control.dropNextReply('/records')
    }
    return route.fallback()
  })
  await button(page, '保存本组').tap()
  await agree(page)
  await says(page, /原提交已保留，保存本组时用原编号重试核对/)
  await says(page, /结果未知，待核对/)
  expect(lockedMeanwhile).toBe(true)
  await phone.goTo('/packages/pendingRecords/index')
  await button(page, '原样重试').tap()
  await says(page, '已确认保存，同一提交只记一次。')
  await page.goBack()
  await expect
    .poll(() =>
      shownPage(page)
        .getByText(/· 已保存$/)
        .count(),
    )
    .toBe(3)
  await button(page, '保存本组').tap()
  await agree(page)
  await says(page, '本组5笔已确认保存')

  const booked = bookedSince(phone, began)
  expect(booked.map(({ athleteId, event }) => [athleteId.slice(-6), event])).toEqual(
    tapped.map((id) => [id, '100m']),
  )
  // Lap 5 is the first by key. If startedBy and pressedAfter are 2500 ms apart, it must read at
  // least 2.5, which shows that the clock ran on through the relaunch.
  expect(booked[4]?.score).toBeGreaterThanOrEqual((pressedAfter - startedBy) / 1000)
  await button(page, '左侧下一轮计时').waitFor()
  await button(page, '右侧结束本轮').tap()
  await agree(page)
  await says(page, '未开始：点左侧开始')
})

test('a prepared round goes on without the cloud, and every lap arrives under its athlete', async () => {
  const began = Date.now()
  const phone = await openTraining(STOPWATCH, { team: '田径队' })
  const { page, app } = phone
  const relaunch = async () => {
    await page.getByText('已保存到本机', { exact: true }).waitFor()
    await phone.launch(STOPWATCH)
    await button(page, '田径队 · 待选距离 · 24人').tap()
  }
  await start(page)
  await button(page, '右侧结束计时').tap()
  // Cut after the round was prepared: the relaunch has to find team and athletes on the phone.
  await phone.cutCloud(true)
  app.set('offline')
  await relaunch()
  await button(page, '左侧继续计时').tap()
  await page.waitForTimeout(150)
  for (let lap = 0; lap < 3; lap++) await button(page, '左侧计次').tap()
  await button(page, '右侧结束计时').tap()
  const tapped = await bindInOrder(page, 3)
  await relaunch()
  await button(page, '右侧结束本轮').tap()
  await says(page, '离线时不能结束本轮')
  await button(page, '联网核对身份').tap()
  await says(page, '暂时无法联网核对，原计次仍保留在本机')

  await phone.cutCloud(false)
  app.set('teacher')
  await button(page, '联网核对身份').tap()
  await button(page, '保存本组').waitFor()
  await button(page, /^200米/).tap()
  await button(page, '保存本组').tap()
  await agree(page)
  await says(page, '本组3笔已确认保存')
  // Laps bound without the cloud must keep their athletes, in the same order, once they are sent.
  expect(bookedSince(phone, began).map(({ athleteId }) => athleteId.slice(-6))).toEqual(tapped)
})
