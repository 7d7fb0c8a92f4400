/*
 * Checks two tools of the run workshop page: binding finish times to students, and the spoken cue
 * for a minute of rope skipping. The query given to `openHeat` chooses the case, either a list of
 * lap times or the kind of cue.
 */
import { expect, test } from 'vitest'
import { openPhone } from './support/phone.ts'

async function openHeat(query: string) {
  const phone = await openPhone({ as: 'browser' })
  await phone.open(`kit-run.html${query}`)
  return { phone, page: phone.page }
}

test('runners are tapped in the order in which they came in, while others still come in', async () => {
  const { page } = await openHeat('?laps=7.92,8.05')
  // The accessible name starts with the student's name and a full-width comma, so the pattern
  // cannot match a longer name.
  const student = (name: string) => page.getByRole('button', { name: new RegExp(`^${name}，`) })
  await student('蔡宇航').tap()
  // The position is kept to show that times added meanwhile do not move a student from under the
  // finger.
  const place = await student('陈浩然').boundingBox()
  for (const seconds of ['8.31', '8.44', '8.6', '9']) {
    await page.getByRole('button', { name: '＋ 补一条（漏按的）' }).tap()
    await page.getByLabel('漏按的成绩').fill(seconds)
    await page.getByRole('button', { name: '插入' }).tap()
  }
  expect(await student('陈浩然').boundingBox()).toEqual(place)
  await student('陈浩然').tap()
  // The first two students took 7.92 and 8.05, so the next in line is third, with 8.31.
  await page.getByText('下一个点的学生 → 第 3 名 · 8.31 秒').waitFor()

  await page.getByRole('button', { name: '第1名的更多操作' }).tap()
  // After the swap, the student tapped second is first. Entering that student's number below
  // therefore offers to cancel the binding.
  await page.getByRole('button', { name: '和第 2 名互换学生' }).tap()
  await student('蔡宇航')
    .and(page.getByRole('button', { name: '第2名' }))
    .waitFor()
  await page.getByRole('button', { name: '输学号' }).tap()
  for (const digit of ['0', '5']) await page.getByRole('button', { name: digit, exact: true }).tap()
  await page.getByText('陈浩然（已是第 1 名，确认就取消）').waitFor()
  await page.getByRole('button', { name: '确认' }).tap()
  // Two times from the query and four added make six. One of the two bindings was cancelled, which
  // leaves one bound and five unused.
  await page.getByText('计次 6 · 已绑 1 · 未用 5').waitFor()
})

test('the recording starts the minute, which another app interrupts', async () => {
  const { phone, page } = await openHeat('?cue=broadcast')
  const cue = page.getByRole('region', { name: '一分钟跳绳口令辅助' })
  await cue.getByRole('button', { name: '开始准备' }).tap()
  await cue.getByText('发令广播已到起跳口令，计时中。').waitFor()
  // The minute has to be seen running before the app is left, or there would be no round to
  // interrupt.
  await cue.getByText('00:59').waitFor()
  await phone.leave()
  await phone.comeBack()
  await cue.getByText('本轮中断（页面已隐藏），请重来；次数仍需手工填写。').waitFor()
  expect(await cue.getByRole('button', { name: '开始准备' }).count()).toBe(0)
  await cue.getByRole('button', { name: '重来' }).tap()
  await cue.getByRole('button', { name: '开始准备' }).waitFor()
})
