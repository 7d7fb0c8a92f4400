/*
 * Checks the page for today's training, the plans, the history and the list of unconfirmed
 * submissions on a simulated phone. The tests follow what passes between pages and launches
 * through local storage: the hand-off to the stopwatch, and the submissions that wait to be sent
 * again. Cloud failures are switched on and off around single steps, to see that one more tap is
 * enough to recover.
 */
import { expect, test } from 'vitest'
import { records } from '../../stand-ins/cloud/training/tables.ts'
import { openTraining, shownPage } from '../support/training.ts'

const TODAY = '/pages/training/index'

test("today's session is started, and only then handed to a field tool", async () => {
  const { page, goTo } = await openTraining(TODAY, { team: '田径队' })
  // A locator is looked up anew at each use, so the same one serves before the session starts and
  // after the return to this page.
  const stopwatch = shownPage(page, TODAY).getByRole('button', { name: '秒表计时' })
  await shownPage(page).getByText('起跑与加速').waitFor()
  await stopwatch.tap()
  await page.getByText('请先开始一次训练').waitFor()

  await shownPage(page).getByRole('button', { name: '开始训练' }).tap()
  await shownPage(page, '/pages/scores/index').waitFor()
  await goTo(TODAY)
  await stopwatch.tap()
  await shownPage(page, '/packages/stopwatch/index').waitFor()
  // The hand-off is read only after the stopwatch page is shown, as the tap that opens it is what
  // should leave the entry behind.
  const handoff = JSON.parse(await page.evaluate(() => localStorage['pe-training-record-handoff']))
  expect(handoff).toMatchObject({ sessionId: expect.stringMatching(/^plan:/), event: '100m', version: 1 })
  expect(handoff.rosterIds).toHaveLength(24)
})

test('plans and history fail in words, and come with the next tap', async () => {
  const { page, goTo, cutCloud } = await openTraining(TODAY, { team: '田径队' })
  const shown = shownPage(page)
  // Opens a page while the cloud is out of reach, then taps retry once it is back. The cut ends
  // only after the retry button has appeared, so the failure has surely been shown.
  async function openWithoutCloud(route: string): Promise<void> {
    await cutCloud(true)
    await goTo(route)
    const retry = shown.getByRole('button', { name: '点此重试' })
    await retry.waitFor()
    await cutCloud(false)
    await retry.tap()
  }
  await shown.getByText('起跑与加速').waitFor()

  await openWithoutCloud('/packages/plans/index')
  await shown.getByRole('button', { name: /^今天 / }).tap()
  await shown.getByText('起跑器、标志桶').waitFor()

  await openWithoutCloud('/packages/scoreHistory/index')
  await shown.getByRole('button', { name: '加载更多' }).tap()
  const rows = shown.locator('.m-lanes > button')
  // Polled, because the additional rows arrive some time after the tap.
  await expect.poll(() => rows.count()).toBe(60)
  expect(await rows.filter({ hasText: /800米|^队员/ }).count()).toBe(0)
})

test('what waits is sent again under its own id, or removed once the coach has checked', async () => {
  const phone = await openTraining(TODAY)
  const { page, cloud } = phone
  // Two submissions as an earlier visit would have left them. The position gives each its own id
  // and a later time: `waiting-0`, then `waiting-1` one millisecond after.
  const waiting = [
    { path: '/records', payload: { athleteId: 'athlete-1', event: '100m', score: 9.87 } },
    { path: '/matches/m1/play-time', payload: { athleteId: 'athlete-1', deltaSeconds: 95 } },
  ].map((intent, at) => ({ ...intent, operationId: `waiting-${at}`, createdAt: Date.now() + at }))
  await page.evaluate((intents) => {
    for (const intent of intents) {
      localStorage.setItem(`pe-training-pending:a1:s1:${intent.operationId}`, JSON.stringify(intent))
    }
  }, waiting)
  // The entries are written before this launch, so the page finds them when it starts.
  await phone.launch('/packages/pendingRecords/index')
  const shown = shownPage(page)
  const retry = shown
    .locator('.m-card', { hasText: '单项训练成绩' })
    .getByRole('button', { name: '原样重试' })
  await shown.getByText('比赛出场时间 · 95 秒').waitFor()

  phone.expectError(/ERR_CONNECTION_RESET/)
  // The cloud stores the record but its answer is lost. The second retry goes out under the same
  // id, which is why 9.87 is found once and not twice.
  cloud.control.dropNextReply('/records')
  await retry.tap()
  await shown.getByText('网络连接失败').waitFor()
  await retry.tap()
  await shown.getByText('已确认保存，同一提交只记一次。').waitFor()
  expect(cloud.withWorld(({ db }) => db(records).where(({ score }) => score === 9.87))).toHaveLength(1)

  // Once the record's card is gone, the play time is the only entry left for the removal below.
  await retry.waitFor({ state: 'detached' })
  await shown.getByRole('button', { name: '已核对，移除本机待确认项' }).tap()
  await page.getByRole('dialog').getByRole('button', { name: '已核对' }).tap()
  await shown.getByText('当前学校没有待确认提交。').waitFor()
})
