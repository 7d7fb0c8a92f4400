/*
 * Plays lessons by the names and texts that a teacher sees: runners are tied to laps, swapped,
 * released and saved, and a spoken cue starts a minute of rope skipping. Most waits are checks as
 * well, since a text that never comes fails the test. The steps build on each other, so the counts
 * and ranks expected late in a test follow from the taps before.
 */
import { expect, test } from 'vitest'
import { FIFTH } from '../support/fitness.ts'
import { openPhone } from '../support/phone.ts'
import { lookAgainUntil } from '../support/receipts.ts'

test('runners are tapped in the order in which they came in, while others still come in', async () => {
  const phone = await openPhone({ as: 'browser' })
  const { page } = phone
  await phone.open('class.html?c=五年级3班&cid=c503')
  await page.getByLabel('随堂测试项目').selectOption('50米跑')
  // The name has to begin with the student and a full-width comma. What follows may change with
  // the student's state, and buttons that mention the name further on do not match.
  const student = (name: string) => page.getByRole('button', { name: new RegExp(`^${name}，`) })
  // Waits for the count of one lap before tapping the next. The numbers must go on from the last
  // count, hence 1, 2 and later 3 to 6.
  const comeIn = async (...laps: number[]) => {
    for (const lap of laps) {
      await page.locator('#sw-lap').tap()
      await page.getByText(`计次 ${lap} ·`).waitFor()
    }
  }
  await page.locator('[data-side="left"]').tap()
  // A tap right after the start belongs to the start.
  await page.locator('.m-sw-main', { hasNotText: '00:00' }).waitFor()
  await comeIn(1, 2)
  await student('张子轩').tap()
  // Measured before four more laps arrive: if the list moved, the teacher's finger would land on
  // somebody else.
  const place = await student('陈俊杰').boundingBox()
  await comeIn(3, 4, 5, 6)
  expect(await student('陈俊杰').boundingBox()).toEqual(place)
  await student('陈俊杰').tap()
  // Two runners are tied by now, so the next tap is for the third lap, although six are there.
  await page.getByText(/下一个点的学生 → 第 3 名 · [\d.]+ 秒/).waitFor()

  // 张子轩 was tapped first and 陈俊杰 second, so the swap makes them second and first. `and` wants one
  // button that carries both the name and the new rank.
  await page.getByRole('button', { name: '第1名的更多操作' }).tap()
  await page.getByRole('button', { name: '和第 2 名互换学生' }).tap()
  await student('张子轩')
    .and(page.getByRole('button', { name: '第2名' }))
    .waitFor()
  await page.getByRole('button', { name: '输学号' }).tap()
  // 陈俊杰 already has a lap, so confirming his number releases him: two tied become one, and of six
  // laps five are unused.
  for (const digit of '05') await page.getByRole('button', { name: digit, exact: true }).tap()
  await page.getByText('陈俊杰（已是第 1 名，确认就取消）').waitFor()
  await page.getByRole('button', { name: '确认' }).tap()
  await page.getByText('计次 6 · 已绑 1 · 未用 5').waitFor()
  // On a low screen nothing but the page's foot ever lies on the keys.
  await page.setViewportSize({ width: 360, height: 592 })
  const zero = page.getByRole('button', { name: '0', exact: true })
  const isFree = zero.evaluate((key) => {
    // Scrolls until the lower edge of the key meets the top of the foot, then measures again,
    // because scrolling moved the key. The point 9 px inside its corner must hit the key itself
    // and nothing lying over it.
    const foot = document.querySelector('.m-foot')?.getBoundingClientRect().top ?? 0
    scrollBy(0, key.getBoundingClientRect().bottom - foot)
    const { left, top } = key.getBoundingClientRect()
    return document.elementFromPoint(left + 9, top + 9) === key
  })
  expect(await isFree).toBe(true)

  await page.getByRole('button', { name: '保存本组 1 人' }).tap()
  await page.getByRole('button', { name: '点名字' }).tap()
  const booked = page.getByRole('button', { name: '张子轩，电脑已保存' })
  await lookAgainUntil(phone, () => booked.isVisible(), true)

  // A runner who has his time, and no score yet, is not left behind without a question.
  await student('陈俊杰').tap()
  await page.locator('[data-side="right"]').tap()
  await page.locator('.m-back').tap()
  await page.getByRole('dialog', { name: '还有输入尚未登记为成绩' }).waitFor()
})

test('the recording starts the minute of rope skipping, which another app interrupts', async () => {
  const phone = await openPhone({ as: 'browser' })
  await phone.open(`${FIFTH}&p=rope_skip_1min`)
  const cue = phone.page.getByRole('region', { name: '一分钟跳绳口令辅助' })
  await cue.getByRole('button', { name: '开始准备' }).tap()
  await cue.getByText('发令广播已到起跳口令，计时中。').waitFor()
  await cue.getByText('00:59').waitFor()
  // Other items can be looked at meanwhile.
  for (const item of ['sit_and_reach_cm', 'run_50m_s', 'rope_skip_1min']) {
    await phone.page.locator(`[data-k="${item}"]`).tap()
    // The switch has to be finished before the cue is looked at. The last item leads back to rope
    // skipping.
    await phone.page.locator(`[data-k="${item}"][aria-pressed="true"]`).waitFor()
    expect(await cue.getByText('计时中', { exact: true }).isVisible()).toBe(true)
  }
  await phone.leave()
  await phone.comeBack()
  await cue.getByText('本轮中断（页面已隐藏），请重来；次数仍需手工填写。').waitFor()
  // An interrupted round cannot simply go on: the start comes back only after 重来.
  expect(await cue.getByRole('button', { name: '开始准备' }).count()).toBe(0)
  await cue.getByRole('button', { name: '重来' }).tap()
  await cue.getByRole('button', { name: '开始准备' }).waitFor()
})
