/*
 * Follows lesson notes, observations, photos and to-dos from typing to the computer's books, and
 * checks at each failure that the draft is still there. Most pages are filled in first while
 * something is missing: the network, a computer, storage or permission. Then the obstacle goes and
 * the same draft is sent. The computer's received records tell how often each one arrived, while
 * the page tells what the teacher is shown. Drafts live in the phone's storage, so reopening a
 * page is part of the checks.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { openPairedPhone, pasteComputerAddress } from '../support/pairing.ts'
import { openPhone, type Phone } from '../support/phone.ts'
import { photoOf, pick, sizeOf } from '../support/photos.ts'

const CLASS = '?c=五年级3班&cid=c503'
const ARRIVAL = { timeout: 30_000 }
const NEEDS_COMPUTER = '这类登记需要连接电脑后提交'

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name })
const records = ({ computer }: Phone, ...types: string[]) =>
  computer.received().filter(({ type }) => types.includes(type))
/**
 * Counts the stored entries that contain a JPEG, not the pictures: one draft with six photos
 * counts as one.
 */
const photosKept = (page: Page) =>
  page.evaluate(() => Object.values(localStorage).filter((text) => text.includes('data:image/jpeg')).length)

async function addTodo(page: Page, title: string, date: string, clock = ''): Promise<void> {
  await page.getByLabel('日期', { exact: true }).fill(date)
  await page.getByLabel('时间', { exact: true }).fill(clock)
  await page.getByLabel('要做什么').fill(title)
  await button(page, '加入待提交清单').tap()
}

test('five records made out of reach are listed, arrive once each, and leave no photo behind', async () => {
  const phone = await openPairedPhone({ as: 'app', size: 'cheap' })
  const { page, computer, app } = phone
  const inReach = app.network
  // The old network settings are kept aside and replaced by a copy without hosts, so putting the
  // old object back later restores the connection in one step.
  app.network = { ...app.network, hosts: {} }
  const photo = await photoOf(page, 4000, 3000)
  const covered = () => phone.leave().then(phone.comeBack)

  await phone.open(`listen.html${CLASS}`)
  await page.getByLabel('听课点评或备注').fill('分组<b>清楚</b>')
  for (let count = 1; count <= 6; count++) {
    // For the first photo the app is also left and reopened while the picture is being chosen.
    // Waiting for each preview keeps the six from overtaking one another.
    await pick(button(page, '添加照片'), photo, count === 1 ? covered : undefined)
    await page
      .getByAltText('待提交听课照片')
      .nth(count - 1)
      .waitFor()
  }
  await button(page, '提交听课记录').tap()
  await page.getByText('手机草稿与照片仍保留').waitFor()

  await phone.open(`note.html${CLASS}`)
  for (const [tab, label] of [
    ['课堂小结', '这节课怎么样'],
    ['伤病与安全', '发生了什么'],
  ] as const) {
    await page.getByRole('tab', { name: tab }).tap()
    await page.getByLabel(label).fill(`${tab}的内容`)
    await button(page, '提交班级记录').tap()
    await button(page, '查询电脑回执').waitFor()
  }

  await phone.open(`snap.html${CLASS}`)
  for (const note of ['起跳', '落地']) {
    await pick(button(page, '拍照 / 选照片'), photo)
    await page.getByAltText('待提交照片预览').waitFor()
    await page.getByLabel('照片备注').fill(note)
    await button(page, '保存并提交').tap()
    // The button for a first photo is back once the page has let go of the last one, so the second
    // snap starts empty.
    await button(page, '拍照 / 选照片').waitFor()
  }

  await phone.open('todo.html#list')
  const links = page.getByRole('region', { name: '课尾核对' }).locator('a[href^="connection.html?qid="]')
  // One observation, two notes and two snaps make five entries, each with a link to its own
  // receipt.
  await expect.poll(() => links.count()).toBe(5)

  // Held before the network returns, so that all five are still undecided when one of them is
  // picked out for refusal.
  computer.control.commitAfter(null)
  app.network = inReach
  await phone.open(`note.html${CLASS}&kind=incident`)
  const five = () => records(phone, 'listen', 'class_note', 'snap')
  await expect.poll(five, ARRIVAL).toHaveLength(5)
  await computer.control.refuse(
    five().find(({ data }) => data['kind'] === 'incident')?.qid ?? '',
    '请写明学生',
  )
  computer.control.commitAfter(0)
  // The refused incident stays out while the other four are booked.
  await expect.poll(() => five().filter(({ state }) => state === 'committed')).toHaveLength(4)
  const [photos = []] = records(phone, 'listen').map(({ data }) => data['photos'] as string[])
  // All six photos travel in the one observation record, and the sixth has gone from 4000 by 3000
  // down to 800 by 600, with its proportions kept.
  expect([photos.length, await sizeOf(page, photos[5])]).toEqual([6, [800, 600]])

  await page.getByText('电脑入账失败：请写明学生').waitFor(ARRIVAL)
  await button(page, '核对后重新编辑').tap()
  await button(page, '确定').tap()
  await button(page, '提交班级记录').waitFor()
  // Editing after a refusal must bring back the text as it was sent, not an empty form.
  expect(await page.getByLabel('发生了什么').inputValue()).toBe('伤病与安全的内容')

  for (const [name, label] of [
    ['note', '这节课怎么样'],
    ['listen', '听课点评或备注'],
  ] as const) {
    await phone.open(`${name}.html${CLASS}`)
    // Once the computer has booked a record its form must be empty and usable again. The refused
    // note was of the other kind, so its text must not turn up here.
    await expect.poll(() => page.getByLabel(label).inputValue(), ARRIVAL).toBe('')
    expect(await page.getByLabel(label).isEnabled()).toBe(true)
  }
  await expect.poll(() => photosKept(page), ARRIVAL).toBe(0)
  // Reopening the pages and taking the refused note back must not have sent anything a second
  // time.
  expect(five()).toHaveLength(5)
})

test('without a computer, with a text file, and on a full phone, nothing is lost or called sent', async () => {
  const phone = await openPhone({ as: 'app' })
  const { page, app, computer } = phone
  await phone.open('snap.html')
  const text = { name: 'a.txt', mimeType: 'text/plain', buffer: Buffer.from('no picture') }
  const photo = await photoOf(page, 1600, 1200)
  await pick(button(page, '拍照 / 选照片'), photo)
  // The text file is offered as a replacement. It must fail without taking away the photo chosen
  // before it, which the preview further down confirms.
  await pick(button(page, '重拍 / 更换照片'), text)
  await page.getByText('图片读取失败，请重新选择照片').waitFor()
  await button(page, '保存并提交').tap()
  await page.getByText(`提交失败：${NEEDS_COMPUTER}`).waitFor()
  await page.getByAltText('待提交照片预览').waitFor()

  await phone.open('note.html?kind=contact')
  await page.getByRole('tab', { name: '课堂小结' }).tap()
  await page.getByLabel('这节课怎么样').fill('不错')
  await button(page, '提交班级记录').tap()
  await page.getByText(`没保存成功：${NEEDS_COMPUTER}`).waitFor()

  await phone.open('todo.html')
  await addTodo(page, '还器材', '2099-01-01', '08:00')
  await page.getByRole('checkbox').tap()
  await button(page, '已有 1 条待提交').tap()
  await button(page, '提交 1 条').tap()
  await page.getByText(`本次未提交。${NEEDS_COMPUTER}`).waitFor()
  // An alarm was asked for, but the to-do was not submitted, so none may stay registered on the
  // phone.
  expect(app.notifications.pending()).toEqual([])

  await phone.open('listen.html')
  await page.getByLabel('听课点评或备注').fill('分组清楚')
  await pick(button(page, '添加照片'), text)
  await page.getByText('请选择图片文件').waitFor()
  await button(page, '提交听课记录').tap()
  await page.getByText(`提交失败：${NEEDS_COMPUTER}`).waitFor()
  await page.evaluate(() => {
    // Fills the storage to the brim. Blocks start at 4,194,304 characters, and whenever one no
    // longer fits the size is halved; the last size tried is 512. What remains free is too small
    // for a photo or much else.
    for (let size = 1 << 22, count = 0; size > 256; ) {
      try {
        localStorage.setItem(`ballast-${count++}`, 'x'.repeat(size))
      } catch {
        size >>= 1
      }
    }
  })
  await pick(button(page, '添加照片'), photo)
  await page.getByText('草稿未保存，请重试').waitFor()
  await button(page, '重新提交').tap()
  // A link to a receipt would suggest that something had been sent, which on a full phone without
  // a computer is not so.
  expect(await button(page, '查询电脑回执').count()).toBe(0)
  await page.reload()
  // The text had been saved before the storage filled up. The failed attempt to add a photo must
  // not have damaged that older draft.
  expect(await page.getByLabel('听课点评或备注').inputValue()).toBe('分组清楚')

  // The filler goes before pairing, because the pages need room again to store the address and
  // their records.
  await page.evaluate(() => {
    for (const key of Object.keys(localStorage)) if (key.startsWith('ballast-')) localStorage.removeItem(key)
  })
  await phone.open('connection.html')
  await pasteComputerAddress(phone)
  expect(await page.getByText('其它配对的旧资料').count()).toBe(0)
  // The drafts are sent one at a time, and the count after each must be exactly one higher: 1, 2,
  // 3, 4.
  for (const [at, [address, name]] of (
    [
      ['snap.html?c=五年级3班&cid=c503', '保存并提交'],
      ['note.html?c=五年级3班&cid=c503', '提交班级记录'],
      ['todo.html#list', '提交 1 条'],
      ['listen.html?c=五年级3班&cid=c503', '提交听课记录'],
    ] as const
  ).entries()) {
    await phone.open(address)
    // What was typed without a class waits on the page without one.
    if (address.includes('cid')) await page.getByRole('link', { name: '打开草稿' }).tap()
    await button(page, name).tap()
    await expect.poll(() => computer.received(), ARRIVAL).toHaveLength(at + 1)
  }
})

test('a drafted snap is still there when a student has joined the class', async () => {
  const phone = await openPairedPhone({ as: 'browser' })
  const { page, computer } = phone
  await phone.open(`snap.html${CLASS}`)
  await pick(button(page, '拍照 / 选照片'), await photoOf(page, 1600, 1200))
  await page.getByAltText('待提交照片预览').waitFor()
  await page.getByLabel('照片备注').fill('起跳')
  computer.control.changeRoster()
  // The new pupil reaches the page at some later load, so it is reloaded until the search finds
  // the name. The draft has to outlive every one of those reloads.
  await expect
    .poll(async () => {
      await page.reload()
      await page.getByLabel('搜索要关联的学生').fill('沈嘉禾')
      await page.waitForLoadState('networkidle')
      return button(page, '沈嘉禾').count()
    }, ARRIVAL)
    .toBe(1)
  await button(page, '沈嘉禾').tap()
  await page.getByText('已恢复本机照片草稿').waitFor()
  await button(page, '保存并提交').tap()
  // The pupil chosen after the change is in the booked record together with the note typed before
  // it.
  await expect
    .poll(() => records(phone, 'snap'))
    .toMatchObject([{ state: 'committed', data: { note: '【课堂活动】起跳', name: '沈嘉禾' } }])
})

test('to-dos go with their phone alarms or not at all, and one of the computer is completed once', async () => {
  const phone = await openPairedPhone({ as: 'app', size: 'cheap' })
  const { page, computer, app } = phone
  await phone.open('todo.html')
  await addTodo(page, '<b>还器材</b>', '2099-01-02', '08:00')
  await addTodo(page, '补测跳远', '2020-01-01', '09:00')
  // The three cover a future time, a past time and no date at all. The last one can have no alarm
  // and must not stand in the way of the others.
  await addTodo(page, '订跳绳', '')
  await button(page, '已有 3 条待提交').tap()
  await page.getByText('<b>还器材</b>').waitFor()
  await page.getByRole('checkbox').tap()
  const refused = async (reason: string) => {
    await button(page, '提交 3 条').tap()
    await page.getByText(`本次未提交。${reason}`).waitFor()
    // One unmet condition holds back all three: no record at the computer and no alarm on the
    // phone, not even for those that would have been possible.
    expect([records(phone, 'todo'), app.notifications.pending()]).toEqual([[], []])
  }
  app.notifications.allowed = false
  await refused('尚未允许系统通知')
  app.notifications.allowed = true
  await refused('手机提醒需要未来时间')
  await button(page, '补测跳远').tap()
  await page.getByLabel('日期', { exact: true }).fill('2099-01-01')
  await button(page, '保存修改').tap()
  // The phone now loses one alarm while registering. The other must be withdrawn too, which is why
  // the list of pending ones has to be empty again.
  app.notifications.dropsOne = true
  await refused('手机提醒未全部登记')

  await button(page, '提交 3 条').tap()
  await page.getByText('手机已登记 2 项提醒').waitFor()
  expect(app.notifications.pending().map(({ title }) => title)).toEqual(['澜跃待办', '澜跃待办'])
  const devices = () =>
    records(phone, 'todo').map(({ data }) =>
      (data['items'] as { reminderDevice?: string }[]).map((item) => item.reminderDevice),
    )
  // One record carries all three in the order they were added. The two with a time are marked for
  // the phone, and the undated one has no device.
  await expect.poll(devices, ARRIVAL).toEqual([['phone', 'phone', undefined]])

  const row = (title: string) =>
    page.getByRole('region', { name: '电脑端待办' }).locator('.m-lanes > div', { hasText: title })
  await row('归还实心球')
    .getByRole('button')
    .evaluate((done: HTMLElement) => [done.click(), done.click()])
  await expect.poll(() => records(phone, 'todo_complete'), ARRIVAL).toMatchObject([{ state: 'committed' }])
  const changed = row('检查跳高垫')
  computer.control.commitAfter(null)
  await changed.getByRole('button', { name: '标记完成' }).tap()
  // Two in all: the one already booked and this one, which is held so that the to-do can change on
  // the computer first.
  await expect.poll(() => records(phone, 'todo_complete'), ARRIVAL).toHaveLength(2)
  computer.control.changeTodo('todo-3')
  computer.control.commitAfter(0)
  // The computer's to-do changed after the tap, so the row must offer a button again, either to
  // check it or to complete it, and not count as done.
  await changed.getByRole('button', { name: /需核对|标记完成/ }).waitFor(ARRIVAL)

  // The phone's back key must lead from the list to the form for entering a to-do.
  app.happen({ kind: 'back' })
  await page.getByLabel('要做什么').waitFor()
})
