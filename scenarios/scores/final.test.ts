/*
 * Plays whole lessons on the results page: keying in scores, timing runs, correcting, voiding and
 * handing in, with interruptions such as lost network, full storage, an ended app or a changed
 * roster. Input goes through taps, raw finger positions or pushed app events, and each test then
 * compares the phone's list with what the simulated computer received. `results` shows submissions
 * as they arrive, whether or not they are accepted, while `listed` shows what the phone claims
 * about them. Since sending runs in the background, most of these comparisons poll instead of
 * reading once.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { localDate } from '../../src/kit/time/local-date.ts'
import { ARRIVAL, button, chooseExam, enter, FINAL, listed, results, type } from '../support/final-page.ts'
import { fingersOn, middleOf } from '../support/fingers.ts'
import { answer } from '../support/fitness.ts'
import { enlargeText } from '../support/look.ts'
import { openAfresh, openPairedPhone } from '../support/pairing.ts'
import { lookAgainUntil } from '../support/receipts.ts'

/**
 * Network errors the page may raise while a test has taken it offline; they are announced with
 * `expectError` beforehand.
 */
const OFFLINE = /ERR_INTERNET_DISCONNECTED|ERR_NETWORK_CHANGED/

/** Starts the stopwatch, takes laps and ends it. */
async function runHeat(page: Page, laps: number, before?: (lap: number) => Promise<unknown>): Promise<void> {
  const tap = () => page.locator('[data-side="left"]').tap()
  await tap()
  await page.locator('#sw-lap').waitFor()
  // A tap right after the start belongs to the start.
  await page.waitForTimeout(300)
  for (let lap = 1; lap <= laps; lap++) {
    // The hook finishes before the tap, so whatever it changes is in force when that lap is
    // stored.
    await before?.(lap)
    await tap()
    // Waiting for the number to appear makes sure each tap has become a lap of its own before the
    // next one.
    await page.getByText(`计次 ${lap} `).waitFor()
  }
  await endHeat(page)
}

/**
 * Ending takes a press that is held, so the finger stays down until the dialog shows and is lifted
 * before the answer is given.
 */
async function endHeat(page: Page): Promise<void> {
  const fingers = await fingersOn(page)
  await fingers.down(1, await middleOf(page, '[data-side="right"]'))
  await page.getByRole('dialog').waitFor()
  await fingers.up(1)
  await answer(page, /结束/)
}

/**
 * Anchored at the start and closed by the comma, so only a button that begins with the full name
 * matches. The name goes into the pattern as it is and must hold no special characters.
 */
const bind = (page: Page, name: string) => page.getByRole('button', { name: new RegExp(`^${name}，`) }).tap()

test('跳绳 for the class on a slow phone; a student joins half-way, and the page comes back where it was', async () => {
  const phone = await openPairedPhone({ as: 'app', size: 'cheap', throttle: 4 })
  const { page, computer } = phone
  await phone.open(FINAL)
  await button(page, '跳绳').tap()
  const fingers = await fingersOn(page)
  // Key centres are measured once and then tapped by position alone. If the keypad shifted between
  // students, digits would go astray and the results would no longer match.
  const places = new Map<string, { x: number; y: number }>()
  for (const key of '0123456789') places.set(key, await middleOf(page, `#final-keypad [data-key="${key}"]`))
  const save = await middleOf(page, '#useraw')
  // Types each count digit by digit and then taps save without looking at the page. Counts start
  // at 101, so `to - 100` is the number of results expected so far: 120 gives 20, and 145 gives
  // 45.
  const enterBlind = async (from: number, to: number) => {
    for (let count = from; count <= to; count++) {
      for (const where of [...[...String(count)].map((key) => places.get(key) ?? save), save]) {
        await fingers.down(1, where)
        await fingers.up(1)
      }
    }
    await expect.poll(() => results(computer).length, ARRIVAL).toBe(to - 100)
  }
  await enterBlind(101, 120)

  // The roster changes while 20 results are in. The page must notice on return, keep the chosen
  // item and the 20 results, and count 46 students instead of 45.
  computer.control.changeRoster()
  await phone.leave()
  await phone.comeBack()
  await page.getByText('名单已变化，仍在名单里的学生的成绩和计次已保留').waitFor()
  expect(await button(page, '跳绳').getAttribute('aria-pressed')).toBe('true')
  expect(await page.locator('#progress').textContent()).toContain('已录 20 / 46 人')
  await button(page, '知道了').tap()
  await page.evaluate(() => scrollTo(0, 0))
  // The positions are not measured again, so this works only if the keys are back where they first
  // stood.
  await enterBlind(121, 145)

  // The first 45 students of the class, in roster order: the first has 101 and the last 145. A
  // skipped or doubled save would shift every name after it.
  const students = computer.school.students.filter(({ classId }) => classId === 'c503').slice(0, 45)
  expect(results(computer)).toEqual(students.map(({ name }, at) => `跳绳 ${name} ${101 + at}`))
  await page.locator('#ftx').tap()
  await expect
    .poll(async () => (await listed(page)).at(-1), ARRIVAL)
    .toBe('50345号 李欣怡|145 次 · 90分|电脑已保存')
  expect((await listed(page)).filter((row) => /分\|电脑已保存$/.test(row))).toHaveLength(45)

  await button(page, '录入成绩').tap()
  // 146 goes to the 46th student, after whom nobody is left to choose. A key pressed then must not
  // leave a digit waiting for the wrong student.
  await enter(page, '146')
  await page.getByPlaceholder('先选学生').waitFor()
  await fingers.down(1, await middleOf(page, '#final-keypad [data-key="1"]'))
  await fingers.up(1)
  expect(await page.locator('#raw').inputValue()).toBe('')
})

test('800米: a correction reads as saved only once the computer has it; what is no time stays in the field', async () => {
  const phone = await openPairedPhone({ as: 'browser' })
  const { page, computer } = phone
  phone.expectError(OFFLINE)
  // As a lesson opens it.
  await phone.open(`${FINAL}&pcid=pe-c503&lesson=any`)
  await chooseExam(page, '耐力测验')
  await page.locator('#run-vk-hint').waitFor()
  // In both spellings 99 stands for seconds, which must stay below 60. The refused text remains in
  // the field to be mended, and four deletions clear its four characters.
  for (const [keys, reason] of [
    ['3:99', '秒位不能满 60'],
    ['3.99', '分.秒的小数位表示秒'],
  ] as const) {
    await enter(page, keys)
    await page.getByText(reason).waitFor()
    expect(await page.locator('#raw').inputValue()).toBe(keys)
    await type(page, '⌫⌫⌫⌫')
  }
  await type(page, '3:38')
  expect(await page.locator('#score-input-preview').textContent()).toBe('3 分 38 秒')
  await page.locator('#useraw').tap()
  await page.locator('#ftx').tap()
  await expect.poll(() => listed(page), ARRIVAL).toEqual(['王浩宇|3:38 分.秒 · 70分|电脑已保存'])

  await page.context().setOffline(true)
  await button(page, '更正').tap()
  await enter(page, '3:20')
  await page.locator('#ftx').tap()
  // The corrected row carries no grade while it exists only on the phone; the 70 of the old time
  // must not stand beside the new one.
  await expect.poll(() => listed(page)).toEqual(['王浩宇|3:20 分.秒|只在手机'])
  // Answers are held back before the network returns, so the correction can arrive without being
  // settled at once.
  computer.control.commitAfter(null)
  await page.context().setOffline(false)
  // Nothing prompts the phone to send again, hence the longer limit. The correction comes as a
  // second entry, and the first stays in the log.
  await expect
    .poll(() => results(computer), { timeout: 60_000 })
    .toEqual(['800米 王浩宇 3:38', '800米 王浩宇 3:20'])
  const qid = computer.received().at(-1)?.qid ?? ''
  // One and the same submission is refused and later accepted. The row has to follow the latest
  // answer, and the grade of 90 appears only with the acceptance.
  await computer.control.refuse(qid)
  await lookAgainUntil(phone, () => listed(page), ['王浩宇|3:20 分.秒|电脑未保存，手机原件保留'])
  await computer.control.accept(qid)
  await lookAgainUntil(phone, () => listed(page), ['王浩宇|3:20 分.秒 · 90分|电脑已保存'])
})

test('50米: no lap is lost to a failing storage; a pasted list saves only what needs no question', async () => {
  const phone = await openPairedPhone({ as: 'app', size: 'cheap' })
  const { page, computer } = phone
  await phone.open(FINAL)
  // Groups can only be chosen before the first lap.
  await button(page, '分组跑或补录时间').tap()
  await button(page, '分组跑').tap()
  await button(page, '回全班').waitFor()
  // The button for returning to the whole class is still there after the reload, which shows that
  // the group choice was stored.
  await page.reload()
  await button(page, '回全班').tap()
  // Makes every write fail as if storage were full while the body carries the flag. It is
  // installed after the reload because a reload would drop the patch.
  await page.evaluate(() => {
    const { setItem } = Storage.prototype
    Storage.prototype.setItem = function (key, text) {
      if (document.body.dataset['full'] === 'true') throw new DOMException('full', 'QuotaExceededError')
      setItem.call(this, key, text)
    }
  })
  // The flag is true just before lap 3 and false again before lap 4, so exactly one lap meets the
  // failing storage.
  await runHeat(page, 8, (lap) =>
    page.evaluate((full) => document.body.setAttribute('data-full', `${full}`), lap === 3),
  )
  const runners = ['孙浩然', '王浩宇', '李梓涵', '周天佑', '张子轩', '刘宇轩']
  for (const name of runners) await bind(page, name)
  await button(page, '提交本轮 6 人到电脑').tap()
  await expect.poll(() => results(computer).map((row) => row.split(' ')[1]), ARRIVAL).toEqual(runners)
  // Eight laps less six handed in leaves two, and after a reload these can only come from storage.
  // A lap lost to the failed write would make the count 1.
  await page.reload()
  expect(await page.locator('.rr-counts').textContent()).toBe('计次 2 · 已绑 0 · 未用 2')

  await chooseExam(page, '期中技能测验')
  // This becomes the seventh result, after the six runs, and gives 王浩宇 the 201 that the pasted
  // list collides with.
  await enter(page, '201')
  await expect.poll(() => results(computer).length, ARRIVAL).toBe(7)
  await button(page, '智能录入').tap()
  // Two lines need a decision, one for an existing result and one for a negative value. They are
  // unticked below, so just the last two are saved.
  await page.locator('textarea').fill('王浩宇 190\n李梓涵 -2\n刘宇轩 185\n陈俊杰 176')
  await page.getByRole('button', { name: /整理/ }).tap()
  await page.getByText('已有 201，请在原记录更正').waitFor()
  await page.getByText('成绩小于 0。').waitFor()
  for (const line of [0, 1]) await page.getByRole('checkbox').nth(line).setChecked(false)
  await page.getByRole('button', { name: /^确认/ }).tap()
  await expect
    .poll(() => results(computer).slice(7), ARRIVAL)
    .toEqual(['立定跳远 刘宇轩 185', '立定跳远 陈俊杰 176'])
})

test('800米 of an older exam: the app ends during the race, and the round is left before it is handed in', async () => {
  const phone = await openPairedPhone({ as: 'app', size: 'cheap' })
  await phone.open(FINAL)
  await chooseExam(phone.page, '耐力测验')
  // `phone.page` is read afresh on every call, and `page` is taken from it only after the
  // reopening, so no step holds on to the page of the ended app.
  const lap = async (count: number) => {
    await phone.page.locator('[data-side="left"]').tap()
    await phone.page.getByText(`计次 ${count} `).waitFor()
  }
  await phone.page.locator('[data-side="left"]').tap()
  await phone.page.waitForTimeout(300)
  await lap(1)
  await phone.endApp()
  await phone.open(FINAL)
  // Count 2 right after the restart shows that the race was still running and that lap 1 had been
  // kept.
  await lap(2)
  await endHeat(phone.page)

  const { page, computer } = phone
  const runners = ['李梓涵', '王浩宇']
  for (const name of runners) await bind(page, name)
  // The times come from a running clock and cannot be known beforehand, so they are read off the
  // screen and compared with what is handed in later.
  const times = await page
    .locator('#run-roster')
    .getByText(/^\d:\d\d\.\d\d$/)
    .allTextContents()
  await page.locator('.m-back').tap()
  await page.getByText('还有输入尚未登记为成绩').waitFor()
  await button(page, '取消').tap()
  await button(page, '1分钟跳绳').tap()
  await page.getByText('「800米」还有未提交的成绩').waitFor()

  // Reopening lands on another exam, so the notice now names the exam as well as the item, and 去处理
  // has to lead back to both.
  await phone.open(FINAL)
  await page.getByText('「耐力测验 · 800米」还有未提交的成绩').waitFor()
  await button(page, '去处理').tap()
  await button(page, '提交本轮 2 人到电脑').tap()
  await expect
    .poll(() => results(computer), ARRIVAL)
    .toEqual(runners.map((name, at) => `800米 ${name} ${times[at]}`))
  await button(page, '1分钟跳绳').tap()
  expect(await page.getByText('还有未提交的成绩').count()).toBe(0)
})

test('keys that are held still do not undo a scroll when something above them changes at once', async () => {
  const phone = await openPairedPhone({ as: 'app', size: 'cheap' })
  const { page } = phone
  await phone.open(FINAL)
  await type(page, '8')
  // The scroll and the change above the keys happen in one go, with no frame in between; then one
  // frame is allowed to pass. The leading `true` confirms that the page had been scrolled, without
  // which a final 0 would prove nothing.
  const offsets = await page.evaluate(async () => {
    const before = scrollY
    scrollTo(0, 0)
    document.querySelector('#run-vk-hint')?.append(' ')
    await new Promise(requestAnimationFrame)
    return [before > 0, scrollY]
  })
  expect(offsets).toEqual([true, 0])
})

test('on the next day the save button says which day a result is for, and stays with the keys where it was', async () => {
  const phone = await openPairedPhone({ as: 'app', size: 'cheap' })
  const { page } = phone
  await enlargeText(page)
  await phone.open(FINAL)
  await chooseExam(page, '耐力测验')
  await button(page, '1分钟跳绳').tap()
  await enter(page, '145')
  await button(page, '800米').tap()
  await enter(page, '3:38')
  await page.getByText('已录 1 / 45 人').waitFor()
  const edges = () =>
    page.evaluate(() =>
      ['#final-keypad', '#useraw'].flatMap((part) => {
        // Gives top and bottom for the keypad and the save button, four numbers in all. A missing
        // element counts as zeros, so its loss would show up as a large shift.
        const { top, bottom } = document.querySelector(part)?.getBoundingClientRect() ?? new DOMRect()
        return [Math.round(top), Math.round(bottom)]
      }),
    )
  const before = await edges()
  // The day is noted before the page's clock moves, because the button must name the day on which
  // the entry was begun.
  const firstDay = localDate(Date, Date.now())
  await phone.leave()
  // 86,400,000 milliseconds are exactly one day.
  await page.clock.setSystemTime(Date.now() + 86_400_000)
  await phone.comeBack()
  const save = button(page, `保存并下一位（日期 ${firstDay}）`)
  await save.waitFor()
  // Less than 2 pixels leaves room for rounding while still catching a longer button label that
  // pushes the keys aside.
  const moved = (await edges()).map((edge, at) => Math.abs(edge - (before[at] ?? 0)))
  expect(Math.max(...moved)).toBeLessThan(2)
  // Its start cue stands above the keys as a stopwatch does.
  await button(page, '1分钟跳绳').tap()
  await save.waitFor()
})

test('one of two namesakes is voided; grades, volume keys, the live grade and the start cue', async () => {
  const phone = await openPairedPhone({ as: 'app' })
  const { page, computer } = phone
  await phone.open(FINAL)
  await button(page, '篮球运球').tap()
  expect(await page.locator('#final-keypad').count()).toBe(0)
  // The two students called 李欣怡 get different grades, so the remaining row later tells which of
  // them was voided.
  for (const [at, grade] of ['优', '良'].entries()) {
    await page.locator('#change-student').tap()
    await page
      .getByRole('button', { name: /^选择 李欣怡/ })
      .nth(at)
      .tap()
    await button(page, grade).tap()
    await page.locator('#useraw').tap()
  }
  const askToVoid = async (name: string) => {
    await button(page, '删除某位学生的已提交成绩').tap()
    await page.getByLabel('输入姓名').fill(name)
    await button(page, '确定').tap()
  }
  await button(page, '考试与日期').tap()
  // Part of a name is not enough to void anything. The full name fits two students, and the choice
  // is then made by number.
  await askToVoid('李欣')
  await page.getByText('无法唯一核对这位学生的成绩').waitFor()
  await askToVoid('李欣怡')
  await page.getByRole('button', { name: /^50325号/ }).tap()
  await button(page, '删除').tap()
  await page.getByText('已提交删除：50325号 李欣怡').waitFor()
  await button(page, '考试与日期').tap()
  await page.locator('#ftx').tap()
  await expect.poll(() => listed(page), ARRIVAL).toEqual(['50345号 李欣怡|良 · 85分|电脑已保存'])
  // Collects the voids of all submissions; exactly one may exist, and it must carry the uid of the
  // chosen student.
  expect(computer.received().flatMap(({ data }) => data['void_marks'] ?? [])).toMatchObject([
    { student_uid: 'stu-50325' },
  ])

  await button(page, '录入成绩').tap()
  await chooseExam(page, '耐力测验')
  await page.getByText('音量键已接管').waitFor()
  // Stands for a volume key reported by the app shell. The lap button appearing shows that it
  // started the stopwatch, which then blocks a change of item.
  phone.app.push({ event: 'volumeKey', key: 'down' })
  await page.locator('#sw-lap').waitFor()
  await button(page, '1分钟跳绳').tap()
  await page.getByText('请先结束本轮计时，再切换项目').waitFor()
  await button(page, '结束并归零').tap()
  await page.getByRole('dialog').getByRole('button', { name: /结束/ }).tap()
  await page.getByText('计次 1 ').waitFor()
  await button(page, '1分钟跳绳').tap()
  await page.locator('#rope-cue button').first().waitFor()
  const live = () => page.locator('#live-grade-root').textContent()
  await type(page, '14')
  // No digit may stand between the name and the 0, so a grade of 90 cannot pass for 0. The grade
  // follows unsaved keys: 14 gives 0, and 145 gives 90.
  await expect.poll(live).toMatch(/王浩宇\D*0\D/)
  await type(page, '5')
  await expect.poll(live).toMatch(/王浩宇\D*90\D/)
})

test('a task offers its own items, and its new revision blocks a draft until its unsent laps are moved out', async () => {
  const phone = await openPairedPhone({ as: 'app' })
  const { page, computer } = phone
  await phone.open(`${FINAL}&task=task-final`)
  await page.getByText('电脑任务锁定').waitFor()
  expect(await page.locator('.se-chip').allTextContents()).toEqual(['50米', '跳绳'])
  // These two laps are given to nobody and stay unsent, which makes them the draft that the new
  // revision will block.
  await runHeat(page, 2)
  await button(page, '跳绳').tap()
  await enter(page, '120')
  await expect
    .poll(() => computer.received()[0]?.data, ARRIVAL)
    .toMatchObject({ task_id: 'task-final', task_revision: 1 })

  computer.control.changeTasks()
  const again = await phone.newTab()
  await openAfresh(phone, `${FINAL}&task=task-final`, again)
  await again.getByText('电脑任务版本或规则已变化').waitFor()
  // Saving is blocked for 50米 alone, where the old laps lie. 跳绳 has no draft and goes out under
  // revision 2 straight away.
  expect(await again.locator('#useraw').isDisabled()).toBe(true)
  await button(again, '跳绳').tap()
  await enter(again, '130')
  await expect.poll(() => computer.received()[1]?.data, ARRIVAL).toMatchObject({ task_revision: 2 })

  await button(again, '50米').tap()
  await button(again, '移出旧成绩').tap()
  // The dialog names an unchosen student twice, once for each of the two laps, so it is clear what
  // is about to be moved out.
  await again
    .getByRole('dialog')
    .getByText(/^未选学生.*、未选学生/)
    .waitFor()
  await answer(again, '移出并继续录入')
  await enter(again, '8.8')
  // Index 2 follows the two rope results, 120 and 130. Its arrival shows that moving the laps out
  // has freed the item.
  await expect.poll(() => results(computer)[2], ARRIVAL).toBe('50米 王浩宇 8.8')
})
