/*
 * Registers match results on the meet page and follows them until the computer has booked them.
 * The tests reach into the fixtures that the computer holds, to change them under the open page
 * and to read the booked scores, while computer.control sets when a delivered result is booked.
 * The first walks through refusals, the lock and other kinds of entry; the second breaks off a
 * submission and lets the home page finish it.
 */
import { expect, test } from 'vitest'
import { says } from '../support/fitness.ts'
import { openPhone } from '../support/phone.ts'
import { press, SLOW } from '../support/team-page.ts'

test('a knockout draw needs penalties and stays locked until it is booked and read anew', async () => {
  const { page, open, computer, screenshot } = await openPhone({ as: 'browser', size: 'cheap' })
  const [group, knockout] = computer.school.meetTasks.teamScores.map(({ expected }) => expected)
  if (!group || !knockout) throw new Error('There are fewer fixtures')
  // A name that looks like markup has to appear as plain text: the label looked up below contains
  // the tags.
  knockout['home'] = '<b>甲</b>'
  // Holds the booking back, so the form stays locked until commitAfter(0) below.
  computer.control.commitAfter(null)
  const fields = page.getByRole('spinbutton')
  const fill = async (...texts: string[]) => {
    for (const [at, text] of texts.entries()) await fields.nth(at).fill(text)
  }
  const reread = async () => {
    await press(page, '核对后重新读取电脑任务')
    await press(page, '确定')
  }
  await open('meet.html')
  await fill('2', '0')
  // The page has already read the older revision, so its submission must be refused, with the 2
  // still in the field.
  group['score_revision'] = 1
  await press(page, '提交登记')
  await says(page, '电脑赛事对象、旧值或修订号已有变化')
  expect(await fields.first().inputValue()).toBe('2')

  await page.getByLabel('切换登记对象').selectOption('1')
  await press(page, '确定')
  await page.getByLabel('<b>甲</b> 点球').waitFor()
  await fill('1', '1', '2', '2')
  await press(page, '提交登记')
  await says(page, '点球比分须完整、为整数且不能相等')
  // Entering the score again, though it is the same 1, empties the penalties; that is why four
  // numbers are filled in next.
  await fields.first().fill('1')
  await expect.poll(() => fields.nth(2).inputValue()).toBe('')
  await fill('1', '1', '4', '3')
  await screenshot('meet-penalties')
  await press(page, '提交登记')
  await says(page, '已送达电脑待入库区')
  await reread()
  await says(page, '原登记尚未确认')
  expect(await fields.first().isDisabled()).toBe(true)
  await screenshot('meet-locked')

  computer.control.commitAfter(0)
  await expect.poll(() => knockout, SLOW).toMatchObject({ score_h: 1, score_a: 1, pen_h: 4, pen_a: 3 })
  await press(page, '刷新业务入账状态')
  await says(page, '已业务入账')
  await reread()
  await says(page, '旧值：1 : 1（点球 4:3）')
  await expect.poll(() => fields.first().isEnabled()).toBe(true)

  await press(page, '成绩制')
  await page.getByLabel('切换登记对象').selectOption('1')
  // Typed key by key, since fill would refuse 1e in a number field.
  await page.getByLabel('正整数名次').pressSequentially('1e')
  await press(page, '提交登记')
  await says(page, '名次须为正整数')
  await press(page, '三跳')
  await press(page, '确定')
  await page.getByLabel('裁判 3').waitFor()
  await screenshot('meet-judges')
})

test('a result that never reached the outbox arrives when the home page opens', async () => {
  const { page, open, computer } = await openPhone({ as: 'browser', size: 'cheap' })
  await open('meet.html')
  await page.getByRole('spinbutton').nth(0).fill('2')
  await page.getByRole('spinbutton').nth(1).fill('0')
  // As if the app had ended right after the marker: this page changes nothing in the storage any more.
  await page.evaluate(() => {
    const { setItem } = Storage.prototype
    Storage.prototype.setItem = function (key, text) {
      setItem.call(this, key, text)
      // The write itself has gone through by now; after the first draft key, further writes and
      // removals throw.
      if (!key.startsWith('pe-m-form-draft:meet:')) return
      Storage.prototype.setItem = Storage.prototype.removeItem = () => {
        throw new Error('The app has ended')
      }
    }
  })
  await press(page, '提交登记')
  await says(page, '提交未完成')
  const booked = () => computer.school.meetTasks.teamScores[0]?.expected
  expect(booked()).not.toMatchObject({ score_h: 2 })
  // A new document has its own Storage.prototype, so the home page can write again.
  await open('index.html')
  await expect.poll(booked, SLOW).toMatchObject({ score_h: 2, score_a: 0 })
})
