/*
 * Plays through an interval timer, the grouping page with its stopwatch, and an outline of drills,
 * each test on a phone of its own. What others do is done behind the page: direct requests to the
 * cloud stand for a second phone, and rewritten membership rows for a changed role. The tests then
 * check that the page notices, and that nothing is lost or counted wrongly.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { memberships } from '../../stand-ins/cloud/accounts/tables.ts'
import { defaultOwner } from '../../stand-ins/owners.ts'
import { openTraining, shownPage } from '../support/training.ts'

const GROUPING = '/packages/grouping/index'
const STOPWATCH = '/packages/stopwatch/index'

const button = (page: Page, name: string | RegExp) => shownPage(page).getByRole('button', { name }).first()
/**
 * Several elements may hold the text, some of them hidden. Waiting on more than one match would
 * throw, so the first visible one is taken.
 */
const says = (page: Page, text: string | RegExp) =>
  page.getByText(text).filter({ visible: true }).first().waitFor()

test('another phone changes the interval preset: both ways out of the conflict', async () => {
  const { page, cloud } = await openTraining('/packages/intervalTimer/index', { size: 'cheap' }).then(
    (phone) => {
      phone.expectError(/status of 40[49]/)
      return phone
    },
  )
  const address = `${cloud.origin}/api/sync/work/timer-default`
  const headers = { authorization: `Bearer ${cloud.control.tokenFor()}` }
  const inCloud = async () => (await (await fetch(address, { headers })).json()).data
  // baseRevision is the revision that the write builds on: 0 when nothing is saved yet, which
  // makes revision 1.
  const saveElsewhere = (baseRevision: number, rounds: number) => {
    const value = { durationMs: 20_000, rounds, restMs: 10_000 }
    return fetch(address, {
      method: 'PUT',
      headers,
      body: JSON.stringify({ baseRevision, kind: 'timer-preset', value }),
    })
  }
  const work = page.getByLabel('运动（秒）')

  await says(page, '尚未设置默认规则')
  await saveElsewhere(0, 4)
  // The page still believes that nothing is saved, so its edit runs into revision 1.
  await work.fill('45')
  await says(page, '云端：20秒 × 4，休息 10秒（修订 1）')
  await button(page, '使用云端').tap()
  await expect.poll(() => work.inputValue()).toBe('20')

  await saveElsewhere(1, 6)
  await work.fill('50')
  await says(page, '云端又有新修改，请再次核对后选择。')
  await button(page, '保留本地').tap()
  await says(page, '已保存到云端')
  // The other phone made revisions 1 and 2, and keeping the local value made 3. The 4 rounds came
  // with the first cloud value that was taken over; the 6 of revision 2 are overwritten.
  expect(await inCloud()).toEqual({ revision: 3, value: { durationMs: 50_000, rounds: 4, restMs: 10_000 } })

  await button(page, '设为我的默认体测规则').tap()
  await says(page, '· 已选用')
  await button(page, '开始').tap()
  // A round is 50 s of work and 10 s of rest. 112 s are one round of 60 s and 52 s more, which is
  // 2 s into the rest of round 2.
  await page.clock.setFixedTime(Date.now() + 112_000)
  await says(page, /^休息$/)
  await says(page, '第 2 / 4 轮')
})

test('groups are formed, adjusted and timed; a viewer can neither group nor time', async () => {
  const phone = await openTraining(GROUPING, { team: '田径队', size: 'cheap' })
  const { page, cloud } = phone
  phone.expectError(/status of 409/)
  await button(page, '3 人组').tap()
  await button(page, '一键生成分组').tap()
  await says(page, '第 6 组')
  await button(page, /移入下一组/).tap()
  await says(page, '已下移')
  // The cloud refuses this move as a conflict, and the page must offer to read the groups again.
  cloud.control.failNext(409, '/groups/teams/team-track/move')
  await button(page, /移入下一组/).tap()
  await button(page, '重新读取分组').tap()
  await says(page, '第 6 组')

  await phone.goTo(STOPWATCH)
  // The accepted move made this group 3 + 1 = 4; the refused one must not add a fifth.
  await button(page, '第2组 · 4人').tap()
  await button(page, '点队员计时').tap()
  await button(page, '左侧开始计时').tap()
  await button(page, /年级/).tap()
  // One of the four has a time, which leaves three.
  await says(page, '已绑定1人 · 未测3人 · 未绑定计次0条')
  await button(page, '撤销最近一次计次').tap()
  await button(page, '右侧结束计时').tap()
  await button(page, '开始下一轮').tap()
  await page.getByRole('dialog').getByRole('button', { name: '确定' }).tap()
  await shownPage(page).getByRole('button', { name: '第3组 · 3人', pressed: true }).waitFor()

  cloud.withWorld(({ db }) => {
    for (const row of db(memberships).where(({ accountId }) => accountId === defaultOwner.accountId)) {
      db(memberships).put({ ...row, role: 'viewer' })
    }
  })
  // A new launch makes the page read the changed role.
  await phone.launch(STOPWATCH)
  await says(page, '当前身份仅可查看，不能计时或登记')
  expect(await button(page, '左侧开始计时').isDisabled()).toBe(true)
  await phone.goTo(GROUPING)
  await says(page, '第 6 组')
  // Counts only buttons that can be pressed. The groups were seen just before, so the zero does
  // not come from an empty page.
  expect(
    await shownPage(page)
      .getByRole('button', { name: /生成|移入|清空/, disabled: false })
      .count(),
  ).toBe(0)
})

test('an outline of drills outlasts a launch, and another sport asks first', async () => {
  const phone = await openTraining('/packages/drills/index')
  const { page } = phone
  await button(page, '加入提纲：绕体交接球').tap()
  await button(page, '加入提纲：镜面滑步').tap()
  await phone.launch('/packages/drills/index')
  // Without this permission the browser would refuse to read the clipboard below.
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await button(page, '复制提纲(2)').tap()
  await says(page, '内容已复制')
  expect(await page.evaluate(() => navigator.clipboard.readText())).toMatch(
    /^【篮球训练提纲 · 共2项 · 约11分钟】\s+▎热身\s+· 绕体交接球/,
  )
  await button(page, '足球').tap()
  await button(page, /加入提纲：踩球/).tap()
  // Rebuilding drops the two basketball drills, so the count falls to 1.
  await page.getByRole('dialog').getByRole('button', { name: '重建' }).tap()
  await button(page, '复制提纲(1)').waitFor()
  await button(page, '网球').tap()
  await says(page, '这个项目还没有内容')
})
