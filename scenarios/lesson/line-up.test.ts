/*
 * Takes a class through the line-up photo: heads are labelled, the view is saved, and later
 * sign-ins are made on its markers. The tests differ in what the phone can reach: a computer
 * throughout, one that is out of range for a while, no network, or no computer until the end. Each
 * finishes by looking at what the computer received, so a message on the phone alone never passes.
 * Pages share the saved view and roster, hence the order of saving, reopening and signing in.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { MHub } from '../../src/pe/m/hub/mhub-api.ts'
import { fingersOn, middleOf } from '../support/fingers.ts'
import { walkAway } from '../support/fitness.ts'
import { openPairedPhone, pasteComputerAddress, saveSentWork, sendOwnWork } from '../support/pairing.ts'
import { openPhone } from '../support/phone.ts'
import { headAt, photoOf, pick } from '../support/photos.ts'

declare const MHUB: MHub

const CLASS = 'queue.html?c=五年级3班&cid=c503'

const PATIENT = { timeout: 40_000 }

/**
 * Playwright refuses to tap when several elements match, so the last one is taken where a name
 * occurs more than once.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).last()

async function photoBox(page: Page) {
  const box = await page.getByAltText('班级队列照片').boundingBox()
  if (!box) throw new Error('There is no photo')
  return box
}

/** Takes the photo and labels the first heads in the order of the roster, with two taps each. */
async function label(page: Page, count: number): Promise<void> {
  await page.getByText('拍横队照片认人').tap()
  await pick(button(page, '拍摄 / 选择照片'), await photoOf(page, 1600, 1200))
  await page.getByText('已标 0 人').waitFor()
  for (let at = 0; at < count; at++) {
    // The photo is measured again for every head, since the page may have moved or scrolled after
    // the previous choice.
    const [box, head] = [await photoBox(page), headAt(at)]
    // Head positions are fractions of the photo: x = 0.5 on a box 300 wide that starts at 20 is
    // tapped at 170.
    await page.touchscreen.tap(box.x + head.x * box.width, box.y + head.y * box.height)
    // Choosing entry number at for head number at is what keeps heads and roster in the same
    // order.
    await page.locator('.queue-choices > button').nth(at).tap()
  }
  await button(page, '保存队列视图').tap()
  await button(page, '提交签到').waitFor()
}

/** What the computer has added up for the whole class. */
const attendance = (page: Page) =>
  page.evaluate(async () => {
    // Object() turns a missing summary into an empty object, so a class without any bookings adds
    // up to zeros.
    const summaries = Object.entries(Object((await MHUB.getConfig())['studentSummary']))
    const rows = summaries.filter(([uid]) => uid.startsWith('stu-503')).map(([, row]) => Object(row).att)
    return ['ok', 'absent', 'late'].map((kind) => rows.reduce((sum, row) => sum + row[kind], 0))
  })

test('45 heads are labelled once; the next lesson signs in on the photo, once, though the reply is lost', async () => {
  const phone = await openPairedPhone({ as: 'app', size: 'cheap' })
  const { computer } = phone
  await phone.page.emulateMedia({ reducedMotion: 'reduce' })
  await phone.page.evaluate(() => localStorage.setItem('pe-m-onboarded', '1'))
  await phone.open(CLASS)
  await label(phone.page, 45)
  await expect.poll(() => computer.received()[0]?.state, PATIENT).toBe('committed')

  const page = await phone.newTab()
  await phone.open('index.html?tab=class&c=五年级3班&cid=c503', page)
  await button(page, /^点名签到/).waitFor()
  // The class may already have attendance on the computer, so only the difference is judged at the
  // end.
  const before = await attendance(page)
  await button(page, /^点名签到/).tap()
  await page.getByRole('link', { name: '队列', exact: true }).tap()
  // Markers are counted from 0 here but from 1 in CSS, hence the + 1.
  const marker = (at: number) => `.queue-marker:nth-of-type(${at + 1})`
  // Turned sideways and upright, a marker must stay on its head. Position is compared as a
  // fraction of the photo, to within 0.005, so the size of the photo does not matter.
  for (const size of [
    { width: 844, height: 390 },
    { width: 360, height: 640 },
  ]) {
    await page.setViewportSize(size)
    const [middle, box] = [await middleOf(page, marker(29)), await photoBox(page)]
    expect((middle.x - box.x) / box.width).toBeCloseTo(headAt(29).x, 2)
    expect((middle.y - box.y) / box.height).toBeCloseTo(headAt(29).y, 2)
  }

  await button(page, '提交签到').tap()
  await page.getByText('还有 45 人未核对').waitFor()
  await button(page, '全部到齐').tap()
  // After everyone is marked present, one tap makes a pupil absent. Two are tapped, and the held
  // finger below makes a third one late.
  await page.locator(marker(3)).tap()
  await page.locator(marker(20)).tap()
  const fingers = await fingersOn(page)
  await fingers.down(1, await middleOf(page, marker(7)))
  // The finger stays down until the marker changes, so no fixed holding time has to be guessed.
  await page.locator(`${marker(7)}.warn`).waitFor()
  await fingers.up(1)
  // The computer gets the sign-in but the phone does not hear of it. The flush below gives the
  // phone a chance to send again, and the list must still hold just the view and one sign-in.
  computer.control.dropNextReply('inbox')
  await button(page, '提交签到').tap()
  await button(page, '已提交').waitFor()
  await page.evaluate(() => MHUB.flushQueue())
  await expect
    .poll(() => computer.received().map(({ state }) => state), PATIENT)
    .toEqual(['committed', 'committed'])
  // In the order present, absent, late: 45 - 2 - 1 = 42. A sign-in booked twice would double all
  // three.
  expect((await attendance(page)).map((sum, at) => sum - (before[at] ?? 0))).toEqual([42, 2, 1])
})

test('out of reach the page says where the line-up is; in reach it opens by itself, and can be changed', async () => {
  const phone = await openPairedPhone({ as: 'app', size: 'cheap' })
  const { computer } = phone
  const pupils = computer.school.students.filter(({ classId }) => classId === 'c503')
  const points = pupils.map((pupil, at) => {
    const { x, y } = headAt(at)
    // A stored view holds percentages, so a head at 0.25 is saved as 25.
    return { key: pupil.student_uid, name: pupil.name, x: x * 100, y: y * 100 }
  })
  const photo = (await photoOf(phone.page, 800, 600)).buffer.toString('base64')
  await phone.page.evaluate(
    (view) =>
      MHUB.submit('queueview', { className: '五年级3班', classId: 'c503', peClassId: 'pe-c503', ...view }),
    { photo: `data:image/jpeg;base64,${photo}`, points },
  )
  await expect.poll(() => computer.received()[0]?.state, PATIENT).toBe('committed')

  const walkBack = walkAway(phone)
  // The app is ended while out of reach, so the reopened page cannot lean on what the old one held
  // in memory.
  await phone.endApp()
  await phone.open(CLASS)
  const { page } = phone
  await page.getByText('队列照片要连上电脑才能显示').waitFor()
  // Knowing that a photo exists but cannot be shown is different from a class that has none, and
  // the page must not invite a first set-up.
  expect(await page.getByText('新班级第一次使用').count()).toBe(0)
  walkBack()
  // Nothing is tapped or reloaded: the 45th marker has to appear by itself once the computer is
  // back.
  await page.locator('.queue-marker').nth(44).waitFor({ timeout: 60_000 })

  await button(page, '调整队列照片和标注').tap()
  await button(page, '保存队列视图').tap()
  // The changed view names the one it was made from, in an id that starts with qv1: and the colon.
  await expect.poll(() => computer.received()[1]?.data['baseViewId'], PATIENT).toMatch(/^qv1:/)
})

test('without a photo and without the network, a full class takes two taps and arrives later', async () => {
  const phone = await openPairedPhone({ as: 'browser', size: 'cheap' })
  const { page, computer } = phone
  phone.expectError(/ERR_INTERNET_DISCONNECTED/)
  await phone.open(CLASS)
  await button(page, /^先核对缺席/).waitFor()
  // The page is loaded first and the network cut afterwards, so the two taps rely on the class
  // already on the phone.
  await page.context().setOffline(true)
  await button(page, /^先核对缺席/).tap()
  await button(page, '提交签到').tap()
  await page.getByText('电脑原账仍需核对').waitFor()
  await page.context().setOffline(false)
  await expect.poll(() => computer.received()[0]?.data['total'], PATIENT).toBe(45)
})

test('without a computer the view survives a reload, is set aside when the roster changes, and still goes over', async () => {
  const phone = await openPhone({ as: 'app' })
  const { page } = phone
  const keepClass = (names: string[]) =>
    page.evaluate(async (list) => {
      await MHUB.verifyNativeAccount()
      // Ids follow the position in the list, so adding a name at the end leaves the earlier
      // pupils' ids as they were.
      MHUB.saveLocalRoster(list.map((name, at) => ({ uid: `L-${at}`, name, className: '一班' })))
    }, names)
  await phone.open('roster.html')
  await page.getByText('手机名单还没有学生').waitFor()
  await keepClass(['小明', '小红'])
  await phone.open('queue.html?c=一班')
  await label(page, 2)
  await page.reload()
  await page.locator('.queue-marker').nth(1).tap()
  await button(page, '确认到齐').tap()
  await button(page, '提交签到').tap()
  await button(page, '本机已保存').waitFor()

  // A third name makes the labelled photo outdated: it covers two of three pupils and must be
  // reported, not shown as current.
  await keepClass(['小明', '小红', '小刚'])
  await page.reload()
  await page.getByText('本机旧照片与当前名单不一致').waitFor()

  await phone.open('connection.html')
  await pasteComputerAddress(phone)
  await sendOwnWork(phone)
  await saveSentWork(phone)
  // The order matters as well as the number: the roster comes first, then the view, then the
  // sign-in that was made on it.
  expect(phone.computer.received().map(({ type }) => type)).toEqual(['roster', 'queueview', 'rollcall'])
})
