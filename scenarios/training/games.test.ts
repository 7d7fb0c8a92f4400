/*
 * Plays matches from the first player to the final score, and draws plays on the tactics board.
 * The match tests lose replies, end sessions and set the clock, then compare the score on the page
 * and the playing seconds in the cloud with what was really tapped. The board tests work with
 * positions instead: they drag on the canvas, read single pixels back, and tap as fast as a hand
 * might.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { matchMembers } from '../../stand-ins/cloud/training/games/tables.ts'
import { fingersOn, middleOf } from '../support/fingers.ts'
import { chooseTeam, openTraining, shownPage, trainingPhone, vaultOpen } from '../support/training.ts'

/**
 * A name given as a string matches any part of a label. 上场 would also find 上场时间, which is why the
 * tests below pass /^上场$/ for it.
 */
const button = (page: Page, name: string | RegExp) => shownPage(page).getByRole('button', { name }).first()
const inLayer = (page: Page, name: string | RegExp) => page.getByRole('dialog').getByRole('button', { name })
const says = (page: Page, text: string | RegExp) =>
  page.getByText(text).filter({ visible: true }).first().waitFor()

test('a match: five a side, quick taps, a stint whose reply is lost, shots, and the end', async () => {
  const phone = await trainingPhone({ size: 'cheap' })
  const { page, cloud } = phone
  // A toast from before the clock is set can't be stopped any more, and takes a later one away.
  await page.clock.install()
  await phone.launch('/pages/training/index')
  await vaultOpen(page)
  await chooseTeam(page, '篮球队')
  await phone.goTo('/packages/matches/index')
  phone.expectError(/ERR_(EMPTY_RESPONSE|FAILED|CONNECTION)/)
  await button(page, '新建比赛').tap()
  await button(page, '创建并进入').tap()
  for (const [at, side] of ['A', 'B'].entries()) {
    // The index pairs side and button: 0 is the one for A, 1 the one for B.
    await shownPage(page).getByRole('button', { name: '+ 加人' }).nth(at).tap()
    for (let pick = 0; pick < 5; pick++) await page.locator('.match-candidates button').nth(pick).tap()
    await inLayer(page, `确认加入 ${side} 队（5）`).tap()
    await says(page, `${side}队 · 5人`)
  }
  await button(page, '记数据').tap()
  // Two taps in quick succession must count as two baskets, 4 points; taking one back leaves 2.
  await inLayer(page, /^\d\s*两分$/).dblclick()
  await says(page, '4 : 0')
  await inLayer(page, '撤销两分').tap()
  await says(page, '已撤销一笔两分')
  await says(page, '2 : 0')

  const members = () => cloud.withWorld(({ db }) => db(matchMembers).all())
  const match = `/matches/${members()[0]?.matchId}`
  // The reply to the basket is lost and reading the match fails too, so at first the page can't
  // find out whether the basket counted.
  await page.route(`**${match}`, (read) => read.abort())
  cloud.control.dropNextReply(`${match}/events`)
  // Listens before the tap, so that the failed read can't slip by. The address must end with the
  // match itself, which leaves out the request to its events.
  const unread = page.waitForEvent('requestfailed', (request) => request.url().endsWith(match))
  await inLayer(page, /^\d\s*两分$/).tap()
  await unread
  await page.unroute(`**${match}`)
  // 2 points and one basket make 4. A basket sent twice would show 6.
  await says(page, '4 : 0')
  await inLayer(page, '关闭').tap()

  const wentOn = Date.now()
  await button(page, '上场时间').tap()
  // With the clock fixed, the stint lasts exactly as long as the test says, however slow the run
  // is.
  await page.clock.setFixedTime(wentOn)
  await button(page, /^上场$/).tap()
  await phone.leave()
  await page.clock.setFixedTime(wentOn + 95_000)
  await phone.comeBack()
  cloud.control.dropNextReply(`${match}/play-time`)
  await button(page, '换下').tap()
  await says(page, /已保留，请核对待确认提交/)
  await phone.goTo('/packages/pendingRecords/index')
  // Sends the same submission again. The cloud has already booked the stint, so it must not add
  // the 95 s a second time.
  await button(page, '原样重试').tap()
  await says(page, '已确认保存，同一提交只记一次。')
  await page.goBack()
  await button(page, /^上场$/).tap()
  await page.clock.setFixedTime(wentOn + 100_000)
  await button(page, '投篮热区打点（本场）').tap()
  // The first stint gave 95 s, and the second, from 95 to 100, gives 5 more. Opening the shot
  // chart books the second without a press of 换下. Had the retry counted again, the sum would be
  // 195.
  await expect.poll(() => members()[0]?.playSeconds).toBe(100)

  const shooters = page.getByRole('group', { name: '球员' }).getByRole('button')
  await shooters.nth(1).tap()
  for (let taken = 1; taken <= 7; taken++) {
    // The choice stays on, so shots 1 to 3 are hits and 4 to 7 are misses, which gives 3/7 below.
    if (taken === 4) await button(page, '未中').tap()
    await button(page, '弧顶3').tap()
    // Waits for each shot to be counted before the next tap.
    await expect.poll(() => shownPage(page).locator('dd').first().innerText()).toBe(String(taken))
  }
  await button(page, '看热力图').tap()
  expect(await shownPage(page).locator('[data-band="fair"]').innerText()).toMatch(/弧顶3\s*3\/7/)
  await page.getByRole('button', { name: '‹ 返回比赛' }).tap()
  await button(page, '结束比赛').tap()
  await inLayer(page, '结束').tap()
  await says(page, '已结束')
  expect(
    await shownPage(page)
      .getByRole('button', { name: /加人|记数据|^上场$/ })
      .count(),
  ).toBe(0)
  // The shot chart can still be opened after the end, but a new shot is turned down.
  await button(page, '投篮热区打点（本场）').tap()
  await shooters.nth(1).tap()
  await button(page, '篮下').tap()
  await says(page, '请确认比赛进行中，并选择本场球员')

  await phone.goTo('/packages/matches/index')
  await says(page, '总出场')
  await button(page, '正式比赛').tap()
  await button(page, '新建比赛').tap()
  await button(page, '创建并进入').tap()
  await says(page, '对手队 · 0人')
  await button(page, '返回上一页').tap()
  await button(page, '录比分').tap()
  // The refused score leaves the sheet open, so the field can be corrected in place.
  await page.getByLabel('校队比分').fill('3.5')
  await inLayer(page, '保存').tap()
  await says(page, '比分须为非负整数')
  await page.getByLabel('校队比分').fill('31')
  await inLayer(page, '保存').tap()
  // The tally holds this match alone: 31 to 0 is one win, without the points of the earlier match.
  await says(page, /1胜 0平 0负 · 进31 失0/)
})

test('the coach hears that a stint was booked, also when a renewed link has opened the match anew', async () => {
  const phone = await openTraining('/packages/matches/index', { team: '篮球队', size: 'cheap' })
  const { page, cloud } = phone
  phone.expectError(/401/)
  await button(page, '新建比赛').tap()
  await button(page, '创建并进入').tap()
  await button(page, '+ 加人').tap()
  await page.locator('.match-candidates button').first().tap()
  await inLayer(page, '确认加入 A 队（1）').tap()
  await button(page, '上场时间').tap()
  await button(page, /^上场$/).tap()
  await says(page, '已上场，开始计时')
  await expect.poll(() => page.getByText('已上场，开始计时').count()).toBe(0)
  // The next request finds its session ended while a stint is running. The renewed link opens the
  // match anew, and the news of the booking must survive that.
  cloud.control.expireSessions('pages')
  await button(page, '技术统计').tap()
  await button(page, '记数据').tap()
  await inLayer(page, /^\d\s*两分$/).tap()
  await says(page, '已换下并累计时长')
  const seconds = () => cloud.withWorld(({ db }) => db(matchMembers).all())[0]?.playSeconds
  // The clock runs freely here, so the exact number of seconds is not known.
  await expect.poll(seconds).toBeGreaterThan(0)

  await button(page, '上场时间').tap()
  await button(page, /^上场$/).tap()
  await page.locator('.m-tabs').getByRole('button', { name: '课堂' }).tap()
  // Where the home page sends a new phone: another launch before that would be cut off.
  await page.waitForURL(/\/pe\/m\/onboard\.html/)
  // The stint that was running when the page was left must not remain as an unconfirmed
  // submission.
  await phone.launch('/packages/pendingRecords/index')
  await says(page, '当前学校没有待确认提交。')
})

test('a drawn play loads the same on another screen', async () => {
  const { page } = await openTraining('/packages/tacticsboard/index', { team: '篮球队' })
  const board = shownPage(page).locator('canvas')
  // Points are percentages of the board, so they hold for any screen size. The pointer goes to the
  // first point before it is pressed, and is let go at the last.
  const drag = async (...points: [number, number][]) => {
    await board.scrollIntoViewIfNeeded()
    const box = (await board.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 }
    for (const [at, [x, y]] of points.entries()) {
      await page.mouse.move(box.x + (box.width * x) / 100, box.y + (box.height * y) / 100)
      if (at === 0) await page.mouse.down()
    }
    await page.mouse.up()
  }
  // Reads one pixel as red, green, blue and alpha. It measures by the canvas's own width and
  // height, which may differ from its size on the screen.
  const colorAt = (x: number, y: number) =>
    board.evaluate(
      (canvas: HTMLCanvasElement, at) =>
        canvas
          .getContext('2d')
          ?.getImageData((canvas.width * at.x) / 100, (canvas.height * at.y) / 100, 1, 1)
          .data.join(),
      { x, y },
    )

  await button(page, '对手').tap()
  await drag([65, 50], [80, 20])
  await button(page, '箭头').tap()
  await drag([10, 30], [40, 30])
  await page.getByLabel('战术名').fill(' 底线球 ')
  await button(page, '保存').tap()
  await button(page, '覆盖保存').waitFor()
  await button(page, '清空').tap()
  // The board is emptied and the screen made smaller before loading, so the play has to come from
  // what was saved and fit the new size.
  await page.setViewportSize({ width: 360, height: 640 })
  await button(page, '我的战术').tap()
  // The name was typed with spaces around it, and is listed without them.
  await inLayer(page, /^底线球\s*1 人 · 1 条战术线/).tap()
  // The piece was dropped at 80, 20; this point lies a little left of its centre.
  await expect.poll(() => colorAt(77.7, 20)).toBe('234,88,12,255')
  // Halfway along the arrow, which runs from 10 to 40 at height 30.
  expect(await colorAt(25, 30)).toBe('40,100,240,255')
})

test('a tap right after a quick stroke on the board is heard', async () => {
  const { page } = await openTraining('/packages/tacticsboard/index', { team: '篮球队' })
  await button(page, '箭头').tap()
  // Both places are measured beforehand, so that no lookup comes between the end of the stroke and
  // the tap.
  const [board, tool] = [
    await middleOf(page, '.tactics-board'),
    await middleOf(page, 'button:text-is("移动")'),
  ]
  const fingers = await fingersOn(page)
  await fingers.down(1, board)
  for (let step = 1; step <= 5; step++)
    await fingers.move(1, { x: board.x + 25 * step, y: board.y + 20 * step })
  await fingers.up(1)
  // The same finger comes down again at once; a pause here would no longer test a quick tap.
  await fingers.down(1, tool)
  await fingers.up(1)
  await button(page, '移动').and(page.locator('[aria-pressed="true"]')).waitFor()
})
