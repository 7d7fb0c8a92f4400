/*
 * Plays a coach's days on the team page: attendance, typed results, a reminder and the stopwatch.
 * The tests act through the page, then poll computer.teams() or the notices, because what is
 * submitted arrives some time later. Several move the page's clock or leave and come back, to see
 * that drafts, dates and a paused race stay with the day they belong to. Steps within a test build
 * on each other, so their order matters.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { fingersOn, middleOf } from '../support/fingers.ts'
import { answer, says, walkAway } from '../support/fitness.ts'
import { openPairedPhone } from '../support/pairing.ts'
import { openPhone } from '../support/phone.ts'
import { box, cell, enter, events, listed, press, SLOW } from '../support/team-page.ts'

/**
 * With mode=local, what is submitted lands in computer.teams(), where the tests look it up.
 */
const LOCAL = 'team.html?mode=local'
const DAY_MS = 86_400_000

test('attendance: all present in two taps, three exceptions, one more, and later days on the same open page', async () => {
  const { page, open, computer, screenshot, leave, comeBack } = await openPhone({
    as: 'browser',
    size: 'cheap',
  })
  // Status and note run together, so a leave with the note 发烧 reads leave发烧, and an empty note
  // leaves the bare status.
  const statuses = () =>
    Object.fromEntries(
      computer.teams().attendance.map((row) => [row.member_id, `${row.status}${row['note']}`]),
    )
  await open(LOCAL)
  await page.locator('#sub').tap()
  await answer(page, '确认全员到齐并提交')
  await expect.poll(() => [...new Set(Object.values(statuses()))], SLOW).toEqual(['on_time'])
  // The second cell, member-3, gets no row even when all are reported present. The cells 0, 2, 3
  // and 4 used below are members 1, 5, 7 and 9.
  expect(statuses()['member-3']).toBeUndefined()

  await cell(page, 0).tap()
  const fingers = await fingersOn(page)
  // nth-child counts from 1, so this is the cell at place 2. The finger stays down until the sheet
  // has opened, which makes it a long press.
  await fingers.down(0, await middleOf(page, '.m-stu:nth-child(3)'))
  await page.locator('.m-sheet').waitFor()
  await fingers.up(0)
  await answer(page, '标迟到')
  // One tap marks an athlete absent; a second turns that into a leave and asks for the reason.
  await cell(page, 3).tap()
  await cell(page, 3).tap()
  await page.getByLabel('原因').fill('发烧')
  await screenshot('team-leave')
  await press(page, '确认请假')
  // The unsent marks must outlive the reload, and the switch to results is refused until they are
  // sent.
  await page.reload()
  await press(page, '成绩速记')
  await says(page, '请先提交后再切换页面')
  await screenshot('team-attendance')
  await page.locator('#sub').tap()
  await expect.poll(statuses, SLOW).toMatchObject({
    'member-1': 'absent',
    'member-5': 'late',
    'member-7': 'leave发烧',
    'member-9': 'on_time',
  })
  await says(page, '电脑已接收记录')

  // The page takes over the three exceptions sent before, so this tap makes four, and the next
  // send does not turn the others back to present.
  await cell(page, 4).tap()
  await says(page, '已带入刚才提交的 3 人，请核对')
  await screenshot('team-one-more')
  await page.locator('#sub').tap()
  await expect.poll(statuses, SLOW).toMatchObject({
    'member-1': 'absent',
    'member-5': 'late',
    'member-7': 'leave发烧',
    'member-9': 'absent',
  })
  // Nothing is marked now, so this would report everyone present and replace four exceptions. The
  // page asks first, and the test declines.
  await page.locator('#sub').tap()
  await says(page, '将替换刚才提交的异常 4 人')
  await screenshot('team-all-present')
  await answer(page, '取消')

  const later = Date.now() + 3 * DAY_MS
  await leave()
  await page.clock.setFixedTime(later)
  await comeBack()
  const day = page.getByLabel('训练日期')
  // The sv locale writes a date as year-month-day, the form that a date field holds.
  await expect.poll(() => day.inputValue()).toBe(new Date(later).toLocaleDateString('sv'))
  await screenshot('team-next-day')
  // The new day must start without the old exceptions, so one tap gives a count of 1.
  await cell(page, 0).tap()
  await says(page, '提交考勤 · 异常 1 人')
  await page.locator('#sub').tap()
  await says(page, '全员到齐')

  await press(page, '成绩速记')
  const athlete = computer.school.teams.members[0]?.name
  // The clock passes into the next day without the page being left, so the date has to move on
  // during the entry itself.
  await page.clock.setFixedTime(later + DAY_MS)
  await press(page, '智能录入')
  const dialog = page.getByRole('dialog', { name: '智能录入' })
  await dialog.getByRole('textbox', { name: '姓名和成绩' }).fill(`${athlete} 14.8秒`)
  await dialog.getByRole('button', { name: '整理成绩' }).tap()
  await dialog.getByRole('button', { name: /加入待提交/ }).tap()
  await expect.poll(() => listed(page)).toEqual(['14.8 秒'])
  expect(await day.inputValue()).toBe(new Date(later + DAY_MS).toLocaleDateString('sv'))
})

test('results: refusals keep the input, lists survive switch and reload, and wait for the computer', async () => {
  const phone = await openPairedPhone({ as: 'app' })
  const { page, open, computer, screenshot } = phone
  await open('team.html?task=task-team')
  await enter(page, 0, '14.8')
  await events(page).selectOption('lj')
  await enter(page, 0, '1.82')
  await page.reload()
  // Each event has a list of its own. The reload keeps lj chosen, so its list shows first, and the
  // one for 100m is still there behind it.
  await expect.poll(() => listed(page)).toEqual(['1.82 米'])
  await events(page).selectOption('100m')
  expect(await listed(page)).toEqual(['14.8 秒'])

  await open(LOCAL)
  await press(page, '成绩速记')
  await events(page).selectOption('sb')
  await enter(page, 0, '45cm')
  await says(page, '成绩格式不对，请填写正数；')
  expect(await box(page).inputValue()).toBe('45cm')
  await press(page, '取消本次输入')
  await events(page).selectOption('800m')
  // 75 is too much for the seconds after a minute, and the refusal must leave the text in the box.
  await enter(page, 0, '3:75')
  await says(page, '成绩格式不对，请填写正数秒')
  expect(await box(page).inputValue()).toBe('3:75')
  await box(page).fill('3:30')
  await box(page).press('Enter')
  // The same athlete already has 3:30 in this list, so 3:31 is refused and does not replace it.
  await enter(page, 0, '3:31')
  await says(page, '该运动员已有成绩')
  expect(await box(page).inputValue()).toBe('3:31')
  await page.locator('.team-member').tap()
  // Injured members carry the class off, which enter leaves out, so this one is tapped directly.
  await page.locator('.m-stu.off').tap()
  await says(page, '伤病队员不能录入训练成绩')
  expect(await box(page).inputValue()).toBe('3:31')
  await screenshot('team-members')
  await page.locator('.team-member').tap()
  await press(page, '取消本次输入')

  await events(page).selectOption('lj')
  await enter(page, 0, '1.82')
  // 182cm and 1.82 are the same length; both are booked as 182.
  await enter(page, 1, '182cm')
  await screenshot('team-scores')
  const comeBack = walkAway(phone)
  await page.locator('#sub').tap()
  // The list has to empty before comeBack is called: results leave it once they are queued.
  await expect.poll(() => listed(page), SLOW).toEqual([])
  await screenshot('team-queued')
  comeBack()
  await page.reload()
  await events(page).selectOption('800m')
  await page.locator('#sub').tap()
  const booked = () =>
    computer.teams().results.map(({ event, raw_value, is_pb }) => [event, raw_value, is_pb])
  // 3:30 is 3 × 60 + 30 = 210 seconds, or 210,000 ms. Exactly three rows also means that what was
  // listed on the task page was not sent along.
  await expect.poll(booked, { timeout: 60_000 }).toEqual([
    ['lj', 182, true],
    ['lj', 182, true],
    ['800m', 210_000, true],
  ])
  await page.goto(computer.deskAddress.replace(/\/\/[^:]+/, '//127.0.0.1'))
  await page.locator('li', { hasText: '800米' }).getByText('个人最好 PB').waitFor(SLOW)
})

test('a tapped reminder opens its team and day', async () => {
  const { page, app, cloud, open, expectError } = await openPairedPhone({ as: 'app' })
  expectError(/Failed to load resource/)
  await open(LOCAL)
  await page.getByLabel('训练日期').waitFor({ state: 'attached' })
  // The cloud gives no session, so the page works for the computer, where a day can be chosen.
  cloud.control.failNext(503)
  const extra = { team_id: 'team-ball', date: '2026-03-02' }
  // The reminder names team and day in extra; the page must change to 篮球队 and set its date field
  // to that day.
  app.happen({ kind: 'notification', notification: { title: '澜跃训练提醒', extra } })
  await page.getByRole('heading', { name: '篮球队' }).waitFor(SLOW)
  expect(await page.getByLabel('训练日期').inputValue()).toBe('2026-03-02')
})

/** A round of the stopwatch that lasts exactly so long. */
async function time(page: Page, ms: number): Promise<void> {
  await page.locator('.m-sw-tap-zone[data-side="left"]').tap()
  await page.locator('.m-sw-stage.on').waitFor()
  await page.evaluate(async (length) => {
    const { PE_SW } = globalThis as unknown as typeof import('../../src/pe/m/timing/stopwatch/stopwatch.ts')
    // Both clocks are read together and moved on by the same amount. With 300 ms gone and 12,500
    // asked for, ahead is 12,200, so the round ends at exactly 12,500 without the wait.
    const now = { m: performance.now(), w: Date.now() }
    const ahead = length - PE_SW.elapsed(undefined, now)
    PE_SW.stop({ m: now.m + ahead, w: now.w + ahead })
  }, ms)
}

test.each(['with', 'without'])('a stop chooses the event and fills the box, %s WebGL', async (webgl) => {
  const { page, open, screenshot, expectError } = await openPhone({ as: 'browser', size: 'cheap' })
  if (webgl === 'without') {
    expectError(/WebGL/)
    // Has to come before open, since an init script runs in pages loaded after it is added.
    await page.addInitScript('HTMLCanvasElement.prototype.getContext = () => null')
  }
  await open(LOCAL)
  await press(page, '成绩速记')
  await screenshot('team-entry')
  await press(page, '改用秒表计时')
  await says(page, '计次不登记')
  if (webgl === 'with') await page.locator('#stopwatch canvas').waitFor(SLOW)
  await screenshot(`team-stopwatch-${webgl}`)
  await time(page, 12_500)
  await says(page, '按用时预选100米')
  expect([await events(page).inputValue(), await box(page).inputValue()]).toEqual(['100m', '12.5'])
  await screenshot('team-stopped')
  await page.locator('.m-stu:not(.off)').first().tap()

  // The 12.5 has not been added yet when this round ends, so 13.2 must not overwrite it. It is
  // fetched by a button once the first result is in the list.
  await time(page, 13_200)
  await says(page, '当前成绩还未处理')
  await press(page, '核对项目后加入待提交')
  await page.clock.setFixedTime(Date.now() + 60_000)
  await press(page, '取用最近一次计时')
  expect([await listed(page), await box(page).inputValue()]).toEqual([['12.5 秒'], '13.2'])
})

test('a race that was paused yesterday waits at its own day, and results of a deleted session find another', async () => {
  const { page, open, computer, screenshot, leave, comeBack } = await openPhone({
    as: 'browser',
    size: 'cheap',
  })
  const day = page.getByLabel('训练日期')
  const left = page.locator('.m-sw-tap-zone[data-side="left"]')
  const right = page.locator('.m-sw-tap-zone[data-side="right"]')
  await open(LOCAL)
  await press(page, '成绩速记')
  await press(page, '改用秒表计时')
  const today = await day.inputValue()
  // Left starts the watch and right pauses it; while it is paused, right offers to end it and go
  // back to zero.
  await left.tap()
  await right.tap()
  await says(page, '已暂停')

  const tomorrow = Date.now() + DAY_MS
  await leave()
  await page.clock.setFixedTime(tomorrow)
  await comeBack()
  await expect.poll(() => day.inputValue()).toBe(new Date(tomorrow).toLocaleDateString('sv'))
  await says(page, '100米尚未结束，但这里已不能登记它的成绩')
  await screenshot('team-left-race')
  await events(page).selectOption('lj')
  await says(page, '100米尚未结束，但这里已不能登记它的成绩')
  await press(page, '训练考勤')
  await says(page, '100米尚未结束，但这里已不能登记它的成绩')
  await says(page, `请先把训练日期改到 ${today}，再在成绩速记里选100米`)
  await screenshot('team-left-race-attendance')
  await press(page, '成绩速记')
  await enter(page, 0, '4.1')
  await screenshot('team-left-race-jump')
  await page.locator('#sub').tap()
  await expect.poll(() => listed(page), SLOW).toEqual([])

  // Back at its own event and day, the paused race can be ended and its time taken as a result.
  await events(page).selectOption('100m')
  await day.fill(today)
  await press(page, '改用秒表计时')
  await right.tap()
  await answer(page, '结束并归零')
  await says(page, '核对项目后加入待提交')
  await screenshot('team-left-race-taken')
  await page.locator('.m-stu:not(.off)').first().tap()
  await press(page, '核对项目后加入待提交')

  await leave()
  // Emptied in place, so the computer's own array loses its sessions; the page finds out on coming
  // back.
  computer.school.teams.sessions.length = 0
  await comeBack()
  const session = page.getByLabel('选择训练课次')
  await expect.poll(() => session.textContent(), SLOW).toContain('原课次已取消或删除')
  await says(page, '或在上方改选课次')
  await screenshot('team-deleted-session')
  // The empty choice books by day without a session, which lets the waiting result go out.
  await session.selectOption('')
  expect(await session.locator('option:checked').textContent()).toBe('不关联课次（按日登记）')
  await page.locator('#sub').tap()
  // Each event has one result here, so it can serve as the key: the jump stands at tomorrow, the
  // race at the day it was run.
  await expect
    .poll(() => Object.fromEntries(computer.teams().results.map(({ event, date }) => [event, date])), SLOW)
    .toEqual({ lj: new Date(tomorrow).toLocaleDateString('sv'), '100m': today })
})
