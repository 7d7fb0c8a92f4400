/*
 * Plays a whole day on one phone: consent, pairing, a roll call, single scores, a timed heat, and
 * scores entered while the computer is silent. Each part builds on what the earlier ones left, so
 * the steps cannot be reordered. `scores` flattens what the computer received into one row for
 * each score, and the checks on count, state and order rest on those rows.
 */
import { expect, test } from 'vitest'
import type { Computer } from '../stand-ins/computer/index.ts'
import { fingersOn, middleOf } from './support/fingers.ts'
import { pasteComputerAddress } from './support/pairing.ts'
import { openPhone } from './support/phone.ts'

/** Each score that the computer has, and how far it is. */
const scores = ({ received }: Pick<Computer, 'received'>) =>
  received()
    .filter(({ type }) => type === 'classscore')
    .flatMap(({ qid, data, state }) =>
      ((data['scores'] ?? []) as { name: string; score: number }[]).map(({ name, score }) => ({
        qid,
        name,
        score,
        state,
      })),
    )

test('a first school day, from consent to a repaired record, reaches the computer once and whole', async () => {
  const phone = await openPhone({ as: 'app' })
  const { page, computer, app } = phone
  // Pages can hold several buttons of one name, some of them hidden, so the first visible one is
  // pressed.
  const press = (name: string | RegExp) =>
    page.getByRole('button', { name }).filter({ visible: true }).first().tap()

  await phone.open('index.html')
  await page.getByLabel('我已阅读并同意以上说明').tap()
  await press('我已了解，开始使用')
  await press('关闭')
  await pasteComputerAddress(phone)
  app.happen({ kind: 'back' })
  await press('工作台')

  await press(/^开始点名/)
  await page.locator('.m-stu').nth(1).tap()
  await press(/^提交点名/)
  await page.getByText('电脑已保存这次点名').waitFor()
  await press('去随堂测试')

  const students = page.locator('.class-students > button b')
  // Index 44 is the 45th student. Waiting for that one keeps the names from being read off a
  // half-filled list.
  await students.nth(44).waitFor()
  // Position 1 is passed over; it is also the position that was tapped in the roll call.
  const [first = '', , third = '', fourth = '', fifth = ''] = await students.allTextContents()
  const enter = async (score: string) => {
    for (const key of score) await page.locator(`#class-keypad [data-key="${key}"]`).tap()
    await press('保存并下一位')
  }
  const item = page.getByLabel('随堂测试项目')
  await press(new RegExp(first))
  await enter('98')

  await item.selectOption('50米跑')
  const fingers = await fingersOn(page)
  const touch = async (side: string) => {
    const place = await middleOf(page, `[data-side="${side}"]`)
    await fingers.down(1, place)
    await fingers.up(1)
    await page.waitForTimeout(400)
  }
  // Four touches give three times, one for each of the three students bound next.
  for (let touches = 0; touches < 4; touches++) await touch('left')
  // They are tapped out of list order on purpose of the check at the end, which expects the scores
  // in this same order.
  for (const name of [fourth, third, fifth]) await press(new RegExp(`^${name}，`))
  await press('保存本组 3 人')
  await page.getByText('本组 3 人的成绩已保存').waitFor()
  // The second touch asks, and the question stays.
  await touch('right')
  await touch('right')
  await page.getByRole('dialog').getByText('本组成绩已保存，结束后可以开始下一组').waitFor()
  await page.getByRole('dialog').getByRole('button', { name: '结束并归零' }).tap()

  // Those that are only received by now would wait for a person's decision.
  const booked = () => scores(computer).filter(({ state }) => state === 'committed')
  // One score from the keypad and three from the heat make four. All must be committed before
  // automatic decisions are switched off.
  await expect.poll(() => booked().length, { timeout: 20_000 }).toBe(4)
  computer.control.goSilent(true)
  computer.control.commitAfter(null)
  await item.selectOption('立定跳远')
  await press(new RegExp(third))
  await enter('185')
  // Saving moves on to the next student, so 185 belongs to the third and 201 to the fourth without
  // another tap.
  await enter('201')
  computer.control.goSilent(false)
  // Nothing is left that would hold the teacher back: the end of a heat is nobody's time.
  app.happen({ kind: 'back' })
  await page.getByText('课堂点名').waitFor()
  await expect.poll(() => scores(computer).length, { timeout: 60_000 }).toBe(6)
  // The first four rows are the ones already booked, so these two are the scores entered during
  // the silence.
  const [refused, accepted] = scores(computer).slice(4)
  await computer.control.refuse(refused?.qid ?? '')
  await computer.control.accept(accepted?.qid ?? '')
  await page.getByText(/有 1 条记录电脑没收下/).waitFor()
  // The same `qid` is accepted after its refusal, so the record is repaired in place and not sent
  // as a new one.
  await computer.control.accept(refused?.qid ?? '')
  await phone.open('connection.html#records')
  // Seven are the roll call and the six scores.
  await page.getByText('待跟进 0 条 · 已入账 7 条').waitFor()

  expect(booked().map(({ name }) => name)).toEqual([first, fourth, third, fifth, third, fourth])
  // The total is still six after the silence and the repair, so no score arrived twice.
  expect(scores(computer)).toHaveLength(6)
})
