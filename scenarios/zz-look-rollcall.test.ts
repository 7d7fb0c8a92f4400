/*
 * Walks through the roll call page on a paired phone and saves pictures of its states for someone
 * to look at. It compares nothing; it fails only when an expected element or text does not appear.
 * The order matters, as marks made early on show up in later pictures, and the lesson for the
 * second half is worked out from the configuration that the page itself has cached.
 */
import { test } from 'vitest'
import { createContext, withLesson } from '../src/pe/m/shell/lesson-resolution.ts'
import { effectiveLessons, timetableOf } from '../src/pe/m/shell/schedule-days.ts'
import { fingersOn, middleOf } from './support/fingers.ts'
import { openPairedPhone } from './support/pairing.ts'

declare const MHUB: any
const CLASS = 'rollcall.html?c=五年级3班&cid=c503'

test('look', { retry: 0, timeout: 200000 }, async () => {
  const phone = await openPairedPhone({ as: 'app' })
  const { page, computer } = phone
  const sizes = [[390, 844], [360, 640]] as const
  // Takes each picture at both sizes, then goes back to the first, so that the steps in between
  // run at 390 × 844.
  const shot = async (name: string, fullPage = false) => {
    for (const [width, height] of sizes) {
      await page.setViewportSize({ width, height })
      await page.waitForTimeout(250)
      await page.screenshot({ path: `/tmp/look/${name}-${width}.png`, fullPage })
    }
    await page.setViewportSize({ width: 390, height: 844 })
  }
  const stu = (at: number) => page.locator('.m-stu').nth(at)
  await phone.open(CLASS)
  await stu(10).tap()
  await stu(14).tap()
  const fingers = await fingersOn(page)
  // A long press: the finger is lifted only when the dialog is there. `nth` counts from 0 and
  // `nth-child` from 1, so `hold(4)` presses the fifth student.
  const hold = async (at: number) => {
    await stu(at).scrollIntoViewIfNeeded()
    await fingers.down(1, await middleOf(page, `.m-stu:nth-child(${at + 1}) > b`))
    await page.getByRole('dialog').waitFor()
    await fingers.up(1)
  }
  await hold(4)
  await page.getByRole('button', { name: /^标迟到/ }).tap()
  await hold(6)
  await page.getByRole('button', { name: /^见习登记/ }).tap()
  await shot('panel')
  await page.getByRole('button', { name: '确认登记' }).tap()
  await hold(8)
  await page.getByRole('button', { name: /^请假登记/ }).tap()
  await page.getByRole('button', { name: '确认登记' }).tap()
  // The presses may have scrolled the list, so the picture is taken from the top again.
  await page.evaluate(() => scrollTo(0, 0))
  await shot('marked')
  await hold(9)
  await shot('menu')
  await page.getByRole('button', { name: '取消' }).tap()
  await page.getByPlaceholder('搜索学生姓名').fill('李病假')
  await shot('names')
  await page.getByPlaceholder('搜索学生姓名').fill('lihua')
  await shot('names2')
  await page.getByPlaceholder('搜索学生姓名').fill('')
  // With `null` the page gets as far as saying that the roll call was sent; with 0, further down,
  // it goes on to say that it is confirmed.
  computer.control.commitAfter(null)
  await page.locator('#sub').tap()
  await page.getByText('点名已发到电脑').waitFor()
  await shot('sent')
  await shot('sent-full', true)
  const config = await page.evaluate(() => MHUB.cachedConfig())
  const date = await page.evaluate(() => MHUB.localDate())
  const lesson = effectiveLessons(timetableOf(config), date).find((one) => one.classId === 'c503')
  const pe = config.peClasses.find((one: any) => one.rosterClassId === 'c503')
  const context = createContext(config, date, lesson, 'c503', pe.peClassId)
  // The same class is opened again, now with a lesson in its address, which leads to the lesson's
  // own pictures.
  await phone.open(withLesson(CLASS, context))
  await stu(3).tap()
  await shot('lesson')
  computer.control.commitAfter(0)
  await page.locator('#sub').tap()
  await page.getByText('本节点名已确认').waitFor()
  await shot('lesson-done')
  await phone.open('rollcall.html')
  await shot('picker')
  await phone.open('rollcall.html?c=五年级9班')
  await shot('refused')
})
