/*
 * Takes the entrance exam page through whole lessons: typed scores, timed heats, smart entry,
 * withdrawals and changes of region, standard or roster. The phone keeps drafts and a queue of its
 * own while the computer holds the final records, so the tests compare the status words on the
 * rows with what the computer has booked. Helpers choose a project, tap keys and time laps, and
 * leave the page ready for the next step. Where the computer's settings change in mid-test, the
 * page is opened again only after the phone has fetched them. Heats with exact times need the
 * page's clock installed before the page opens.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { MHub } from '../../src/pe/m/hub/mhub-api.ts'
import { fingersOn, middleOf, type Point } from '../support/fingers.ts'
import { openPairedPhone } from '../support/pairing.ts'
import { openPhone, type Phone } from '../support/phone.ts'
import { lookAgainUntil } from '../support/receipts.ts'
import { fillStorage } from '../support/storage.ts'

declare const MHUB: MHub

const ENTRANCE = 'entrance.html?c=九年级1班&cid=c901'
const SLOWER = 4
const PATIENT = { timeout: 60_000 }

/**
 * Raw values are in the unit the computer stores, seconds for a run and a count for rope skipping,
 * in the order of booking.
 */
const booked = ({ computer }: Phone) => computer.entrance().records.map(({ raw }) => raw)
const students = (page: Page) => page.locator('#cands > button')
const rows = (page: Page) => page.locator('#rows > .m-lap')
const words = (page: Page) => page.locator('#rows [data-score-status]').allTextContents()
const project = (page: Page, name: string) => page.locator('#se-proj').getByRole('button', { name }).tap()
const textOf = (page: Page, selector: string) => page.locator(selector).textContent()

async function type(page: Page, text: string): Promise<void> {
  for (const key of text) await page.locator(`#entrance-keypad [data-key="${key}"]`).tap()
}

async function record(page: Page, student: number, text: string): Promise<void> {
  // While a student is chosen the list may be gone, and it has to be brought back before another
  // can be tapped.
  if (!(await students(page).count())) await page.locator('#change-student').tap()
  await students(page).nth(student).tap()
  await type(page, text)
  await page.locator('#add').tap()
}

/** Opens the page with what the computer says now, not with what the phone remembers. */
async function openAnew(phone: Phone, address = ENTRANCE): Promise<void> {
  // The settings are fetched before loading, because the page would otherwise start from those it
  // remembers.
  await phone.page.evaluate(() => MHUB.getConfig(true))
  await phone.open(address)
}

/** Times so many laps, a second apart from 3:20 on, and ends the timing. The page's clock must be installed. */
async function timeLaps(page: Page, count: number, beforeLap?: (lap: number) => Promise<unknown>) {
  const stage = page.locator('[data-side="left"]')
  await stage.tap()
  // 200,000 ms are 200 seconds, or 3:20. Jumping there makes the first lap a believable time for a
  // long run without waiting.
  await page.clock.fastForward(200_000)
  for (let lap = 1; lap <= count; lap++) {
    // Runs before the lap is taken, so a caller can disturb the page for one particular lap.
    await beforeLap?.(lap)
    await stage.tap()
    // The lap must be on the page before the clock moves on, so that each lap lies a second after
    // the one before.
    await page.getByText(`计次 ${lap} ·`).waitFor()
    await page.clock.fastForward(1000)
  }
  await page.evaluate('PE_SW.stop()')
}

const bind = (page: Page, name: string) => page.getByRole('button', { name: new RegExp(`^${name}，`) }).tap()

/**
 * Names come in roster order from the computer's own school data and not from the page under test.
 */
const namesOf = ({ computer }: Phone, gender: string) =>
  computer.school.students
    .filter((one) => one.classId === 'c901' && one.gender === gender)
    .map(({ name }) => name)

test('rope skipping for 45 takes some 180 taps on keys that never move, from the boys on to the girls', async () => {
  const phone = await openPairedPhone({ as: 'app', size: 'cheap', throttle: SLOWER })
  const { page, computer } = phone
  await phone.open(ENTRANCE)
  await project(page, '1分钟跳绳')
  const names = await students(page).locator('b').allTextContents()
  await students(page).first().tap()
  await page.locator('#add').waitFor()
  // Measured once a student is chosen and the save button is there. From here on the taps are
  // blind, so keys that moved would give wrong scores.
  const places = new Map<string, Point>([['save', await middleOf(page, '#add')]])
  for (const key of '0123456789')
    places.set(key, await middleOf(page, `#entrance-keypad [data-key="${key}"]`))
  const fingers = await fingersOn(page)
  const tap = async (key: string) => {
    await fingers.down(1, places.get(key) ?? { x: 0, y: 0 })
    await fingers.up(1)
  }

  for (const turn of names.keys()) {
    // Scores fall from 184 to 140, so each has three digits and, with the save, each student takes
    // four taps: 180 in all.
    for (const key of String(184 - turn)) await tap(key)
    if (turn === 0) expect(await textOf(page, '#calc')).toBe('= 9.5 分（满分 10）')
    await tap('save')
  }
  await expect.poll(() => words(page), PATIENT).toEqual(Array(45).fill('电脑已保存'))
  // Two students share this name, so both the rows and the readback must add the number to tell
  // them apart.
  const NAMESAKES = ['90126号 张敏', '90145号 张敏']
  expect(await rows(page).locator('b', { hasText: '张敏' }).allTextContents()).toEqual(NAMESAKES)
  const atTheComputer = await page.locator('#score-readback-root').textContent()
  expect(NAMESAKES.filter((name) => !atTheComputer?.includes(name))).toEqual([])
  const { records, std_snapshots } = computer.entrance()
  expect(records.map(({ name, raw }) => [name, raw])).toEqual(names.map((name, turn) => [name, 184 - turn]))
  // Each record has to lead by its key to a stored copy of the standard it was scored with.
  expect(
    records.filter((one) => one.std_projected && std_snapshots[one.standard_snapshot_key ?? '']),
  ).toHaveLength(45)
  // Both genders turn up, so the one pass went from the boys to the girls without a tap on a
  // switch.
  expect(new Set(records.map(({ gender }) => gender))).toEqual(new Set(['男', '女']))
})

test('a long run is typed as minutes and seconds, and an estimated table says so wherever it scores', async () => {
  const phone = await openPairedPhone({ as: 'app' })
  const { page, computer } = phone
  await page.clock.install()
  await phone.open(ENTRANCE)
  // Read as minutes and seconds: 3 × 60 + 38 = 218.
  await record(page, 0, '3.38')
  await expect.poll(() => booked(phone), PATIENT).toEqual([218])
  expect(await rows(page).locator('.m-num').textContent()).toBe('3分38秒 ')
  // 3.60 fails because the seconds must stay under 60. 1.00 is well formed but means 60 seconds,
  // which is out of range for this run.
  for (const [text, refusal] of Object.entries({
    '3.60': '成绩格式不正确，请检查后再记入（写 4=4分钟，218=218秒，3.38=3分38秒；秒位须小于 60）',
    '1.00': '成绩超出合理范围（男生1000米跑 60 秒），请核对后再记入',
  })) {
    await type(page, text)
    await page.locator('#add').tap()
    await page.getByText(refusal).waitFor()
    expect(await page.locator('#raw').inputValue()).toBe(text)
    // A refused text stays in the field for correction, so its four characters are deleted one by
    // one.
    await type(page, '⌫⌫⌫⌫')
  }
  // Left unsaved on purpose. Changing the project must point to it, and the button must bring it
  // back unchanged.
  await type(page, '4.05')
  await project(page, '男生立定跳远')
  await page.getByText(/^「男生1000米跑 · .+」还有未提交的成绩/).waitFor()
  await page.getByRole('button', { name: '去处理' }).tap()
  await expect.poll(() => page.locator('#raw').inputValue()).toBe('4.05')
  await type(page, '⌫⌫⌫⌫')

  // Collects the four places where an estimate has to show: the live score, the grade table, the
  // bound runner of a heat and the notices. The region and cohort decide the standard, so the page
  // is opened anew each time.
  const girlsRun = async (region: string, cohort: number) => {
    computer.control.chooseEntranceStandard(region, cohort)
    await openAnew(phone)
    await page.getByRole('button', { name: '女生', exact: true }).tap()
    await project(page, '800米')
    await students(page).last().tap()
    await type(page, '3.30')
    const said = [await textOf(page, '#calc'), await page.locator('#live-grade-root p.m-card').textContent()]
    // One lap at 3:20, bound to the first girl, gives the run roster a score to show.
    await timeLaps(page, 1)
    await bind(page, namesOf(phone, '女')[0] ?? '')
    const notices = await page.getByText('本项目的分档是估算值').count()
    return [...said, /约[\d.]+分/.test((await textOf(page, '#run-roster')) ?? ''), notices]
  }
  const starting = (text: string) => expect.stringMatching(new RegExp(`^${text}`))
  expect(await girlsRun('330100', 2026)).toEqual([
    '估算 = 9.5 分（满分 10）',
    starting('估算 · 女生'),
    true,
    2,
  ])
  // The later cohort is scored by a reference as well as an estimate, and the live score has to
  // say both.
  expect(await girlsRun('330100', 2027)).toEqual([
    starting('2026 届参考 估算 ='),
    starting('估算 · 参考'),
    true,
    2,
  ])
  // The counter-check: with this standard no place may speak of an estimate.
  expect(await girlsRun('331000', 2026)).toEqual([
    starting('= '),
    expect.not.stringContaining('估算'),
    false,
    0,
  ])
})

test('a heat outlasts a full phone, a new student and the end of the app, and arrives once in finish order', async () => {
  const phone = await openPairedPhone({ as: 'app', throttle: SLOWER })
  const { page, computer } = phone
  await page.clock.install()
  await phone.open(ENTRANCE)
  // The form draft is what storage refuses around lap 3. Before lap 4 the page must have reported
  // the failure, while the timing itself runs on to 8.
  await timeLaps(page, 8, async (lap) => {
    if (lap === 4) await page.getByText('手机记录保存失败，请重试').waitFor()
    await fillStorage(page, lap === 3 ? 'pe-m-form-draft:entrance' : '')
  })
  await page.locator('#run-roster').getByRole('button', { name: /补/ }).tap()
  // A missed time is added by hand. 3.10 is 190 seconds, earlier than the first lap at 3:20, so it
  // has to take first place.
  await page.locator('#run-roster input').fill('3.10')
  await page.getByRole('button', { name: '插入' }).tap()
  await page.getByText('计次 9 ·').waitFor()
  // Reversed, so that the finish order differs from the roster order and a mix-up would show.
  const runners = namesOf(phone, '男').slice(0, 8).reverse()
  for (const name of runners.slice(0, 4)) await bind(page, name)

  // The roster changes when four runners are bound. Those four must survive the reload, and the
  // other four are bound afterwards.
  computer.control.changeRoster('c901')
  await openAnew(phone)
  await page.getByText('名单已变化').waitFor()
  await page.getByText('计次 9 · 已绑 4').waitFor()
  for (const name of runners.slice(4)) await bind(page, name)
  // Now the queue is what cannot be written, so all 8 results have to stay in the form.
  await fillStorage(page, 'pe-m-queue-item:')
  await page.getByRole('button', { name: '提交本轮 8 人到电脑' }).tap()
  await page.getByText('8 条登记还没进入待传队列').waitFor()

  // Opening the page again must send what was kept, without another tap on submit.
  await phone.open(ENTRANCE)
  await expect.poll(() => words(page), PATIENT).toEqual(Array(8).fill('电脑已保存'))
  expect(computer.received().map(({ data }) => data['name'])).toEqual(runners)
  // The inserted 190 arrives first, as it was the fastest time.
  expect(booked(phone)[0]).toBe(190)
  // Nine times less eight runners leaves one unbound, and it must still be there.
  await page.getByText('计次 1 · 已绑 0').waitFor()
})

test('a timing holds its region; without its project it can be given up, and one of another page holds nothing', async () => {
  const phone = await openPairedPhone({ as: 'app', size: 'cheap' })
  const { page, computer } = phone
  await phone.open(ENTRANCE)
  await page.locator('[data-side="left"]').tap()
  await page.locator('#region-change').tap()
  // While the stopwatch runs, the region cannot be changed on the phone: a message appears and no
  // dialog.
  await page.getByText('先结束计时再切换项目；已登记成绩会保留').waitFor()
  expect(await page.getByRole('dialog').count()).toBe(0)

  // The computer can still change the region, and then the project of the running timing is no
  // longer offered.
  computer.control.chooseEntranceStandard('331000', 2026)
  await openAnew(phone)
  const otherTiming = page.getByText('另一项目正在计时')
  await otherTiming.waitFor()
  expect(await page.locator('#run-vk-hint').count()).toBe(0)
  await project(page, '1分钟跳绳')
  await page.getByText('但这里已不能登记它的成绩').waitFor()
  // The listener has to be in place before the tap, because Playwright dismisses a browser
  // question that nobody handles.
  page.once('dialog', (question) => question.accept())
  await page.getByRole('button', { name: '放弃原计时' }).tap()
  await record(page, 0, '150')
  await expect.poll(() => booked(phone), PATIENT).toEqual([150])

  // This stopwatch belongs to the page of another test. Started and stopped there, it must not
  // hold up the entry here.
  await phone.open('final.html?c=五年级3班&cid=c503')
  await page.locator('[data-side="left"]').tap()
  await page.locator('[data-side="right"]').tap()
  await phone.open(ENTRANCE)
  await project(page, '1分钟跳绳')
  await record(page, 1, '151')
  await expect.poll(() => booked(phone), PATIENT).toEqual([150, 151])
  expect(await otherTiming.count()).toBe(0)
})

test('withdrawals hold without Wi-Fi, under a sealed batch and under a new standard', async () => {
  const phone = await openPhone({ as: 'browser', size: 'cheap' })
  const { page, computer } = phone
  phone.expectError(/ERR_INTERNET_DISCONNECTED/)
  const withdraw = (text: string) => rows(page).filter({ hasText: text }).locator('[data-del]').tap()
  await phone.open(ENTRANCE)
  await project(page, '1分钟跳绳')
  await page.context().setOffline(true)
  await record(page, 0, '158')
  await rows(page).locator('[data-retest]').tap()
  await page.getByRole('button', { name: '更正第1次成绩' }).tap()
  // Correcting the first attempt moves the focus to its delete button, which is how the right one
  // is found.
  await page.locator('[data-del]:focus').tap()
  await record(page, 0, '185')
  // 158 was withdrawn before it left the phone, so there is one row, and later 185 alone reaches
  // the computer.
  expect(await words(page)).toEqual(['只在手机'])
  await page.context().setOffline(false)
  await lookAgainUntil(phone, () => words(page), ['电脑已保存'])
  expect(booked(phone)).toEqual([185])

  // With the batch sealed both the new 170 and the withdrawal of 185 are refused. The row of 185
  // keeps its saved state and 170 stays as the phone's own original.
  computer.control.sealEntrance(true)
  await record(page, 1, '170')
  await withdraw('185')
  await rows(page)
    .getByText(/^体育中考批次「手机登记」已封账/)
    .waitFor(PATIENT)
  await rows(page)
    .getByText(/^电脑没有撤销这条成绩：.*已封账/)
    .waitFor(PATIENT)
  expect(await words(page)).toEqual(['电脑已保存', '电脑未保存，手机原件保留'])
  // The computer never took 170, so it can be removed on the phone even though the batch is
  // sealed.
  await withdraw('170')
  await expect.poll(() => rows(page).count()).toBe(1)
  computer.control.sealEntrance(false)
  await record(page, 0, '186')
  await record(page, 1, '171')
  // 185 is still booked because its withdrawal was refused, and 170 is absent for good.
  await expect.poll(() => booked(phone), PATIENT).toEqual([185, 186, 171])

  await page.context().setOffline(true)
  // Recorded offline under the old standard. The new one is published before the record can be
  // committed.
  await record(page, 2, '180')
  computer.control.publishEntranceStandard()
  computer.control.commitAfter(null)
  await page.context().setOffline(false)
  await openAnew(phone)
  await page.getByText('当前标准已变化，已保留但未套用').waitFor()
  // The record is kept but not listed under the new standard, where its score would not belong.
  expect(await rows(page).count()).toBe(0)
  computer.control.commitAfter(0)
  // The fourth record, after 185, 186 and 171, arrives with its score once the computer commits
  // again.
  await expect.poll(() => computer.entrance().records[3]?.scores, PATIENT).toEqual({ hz_rope: 9.5 })
})

test('where nothing can be recorded a card says why, and a task narrows the page to its projects', async () => {
  const phone = await openPairedPhone({ as: 'app' })
  const { page, computer } = phone
  await phone.open('entrance.html?c=五年级3班&cid=c503')
  await page.getByRole('heading', { name: '小学没有体育中考' }).waitFor()

  await phone.open(`${ENTRANCE}&task=task-entrance`)
  const offered = () => page.locator('#se-proj .se-chip').allTextContents()
  await expect.poll(offered).toEqual(['男生1000米跑', '1分钟跳绳'])
  // Position 44 is the last of 45 students, a girl, so the run on offer changes from the boys'
  // 1000 metres to the girls' 800.
  await record(page, 44, '3.40')
  expect(await offered()).toEqual(['女生800米跑', '1分钟跳绳'])
  // 3.40 is 3 × 60 + 40 = 220 seconds.
  await expect.poll(() => booked(phone), PATIENT).toEqual([220])
  // A record made for a task must name it. The comparison also fixes the order of the last four
  // keys.
  expect(Object.keys(computer.received()[0]?.data ?? {}).slice(-4)).toEqual([
    'batch',
    'task_id',
    'task_revision',
    'task_rule_fingerprint',
  ])

  // There is no table on the phone for this region. The card has to say so and offer another,
  // which is then marked as chosen on the phone.
  computer.control.chooseEntranceStandard('510100', 2026)
  await openAnew(phone)
  await page.getByText('成都市 · 2026 届：本机没有这届的官方评分表。').waitFor()
  await page.getByRole('button', { name: '在手机上换个地区' }).tap()
  await page.getByRole('button', { name: '台州市' }).tap()
  await page.getByText('台州市 · 2026 届（手机自选）').waitFor()
})

test('smart entry records first attempts within range; with the phone’s own roster they stay on the phone', async () => {
  const phone = await openPhone({ as: 'app' })
  const { page } = phone
  const names = ['林一', '陈二', '张三', '李四']
  await page.clock.setFixedTime('2026-05-06T10:00:00+08:00')
  await phone.open(ENTRANCE)
  await page.locator('#se-class-btn').waitFor()
  // The roster is saved through the page's own global, so the page must have loaded first. It is
  // opened again below with this class.
  await page.evaluate((all) => {
    MHUB.saveLocalRoster(
      all.map((name, at) => ({
        uid: `own-${at}`,
        name,
        className: '九年级2班',
        gender: '男',
      })),
    )
  }, names)
  await phone.open('entrance.html?c=九年级2班')
  await project(page, '1分钟跳绳')
  await record(page, 0, '150')
  await page.locator('#smart-start').tap()
  const box = page.getByRole('dialog').locator('textarea')
  // 林一 already has 150 and 999 is out of range, so two lines remain to be entered.
  await box.fill('林一 160\n陈二 170\n张三 999\n李四 180')
  await page.getByRole('button', { name: /整理/ }).tap()
  await page.getByText('超出本项目范围').waitFor()
  for (const line of [/林一 160/, /张三 999/]) await page.getByRole('checkbox', { name: line }).uncheck()
  await page.getByRole('button', { name: '确认录入 2 人' }).tap()
  // The typed 150 and the two new results make three rows, all of them still on the phone.
  await expect.poll(() => words(page)).toEqual(Array(3).fill('只在手机'))
  // The lines that were unticked stay in the box in their old order, so nothing dictated gets
  // lost.
  expect((await box.inputValue()).split('\n')).toEqual(['林一 160', '张三 999'])
})
