/*
 * Brings a class list onto the phone by pasting or from a file and checks what is then stored, and
 * in the last test what reaches the computer. The imports are compared with the list saved before
 * them, because pupils who stay must keep their ids. Refusals are judged by an unchanged store as
 * well as by their message. The last test sends a saved list and follows it through waiting,
 * refusal and the settling of a name that exists on both sides.
 */
import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { LocalRosterEntry } from '../../src/pe/m/hub/records.ts'
import { docxOf, gb18030CsvOf, xlsxOf } from '../support/office-files.ts'
import { openPairedPhone } from '../support/pairing.ts'
import { openPhone } from '../support/phone.ts'
import { pick } from '../support/photos.ts'

const HEADER = ['班级', '学号', '姓名', '性别']
/**
 * There are 46 pupils so that two overlapping lists of 45 can be cut from them: 01 to 45 to paste
 * and 02 to 46 to import.
 */
const students = Array.from({ length: 46 }, (_, at) => [
  String(at + 1).padStart(2, '0'),
  `学生${at + 1}`,
  '男',
])

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })
/**
 * The key is found by its beginning. With no list saved the result is undefined, and parsing it
 * would throw.
 */
const storedText = (page: Page) =>
  page.evaluate(() => Object.entries(localStorage).find(([key]) => key.startsWith('pe-m-local-roster'))?.[1])
const stored = async (page: Page): Promise<LocalRosterEntry[]> => JSON.parse(await storedText(page))
/**
 * Every file goes in with the same general type, so the page cannot tell the formats apart by it.
 */
const choose = (page: Page, name: string, buffer: Buffer, meanwhile?: () => Promise<void>) =>
  pick(button(page, '选择名单文件'), { name, buffer, mimeType: 'application/octet-stream' }, meanwhile)

async function type(page: Page, className: string, lines: readonly string[]): Promise<void> {
  await page.getByLabel('班级名称').fill(className)
  await page.getByLabel('学生名单').fill(lines.join('\n'))
}

async function save(page: Page): Promise<void> {
  await button(page, '保存到本机').tap()
  await page.getByText('已保存到本机。').waitFor()
}

test('without a computer: a pasted class is called, then imported again from each kind of file', async () => {
  const phone = await openPhone({ as: 'app', size: 'cheap' })
  const { page } = phone
  // Leaves the app and returns at once, to show that typed text and a chosen file survive the
  // interruption.
  const glance = () => phone.leave().then(phone.comeBack)
  await phone.open('local-roster.html')
  const pasted = students.slice(0, 45).map(([number, name, gender]) => `${number}、${name} ${gender}`)
  // A heading among the lines stops the saving with its line number. It must not become a pupil.
  await type(page, '5年级3班', ['五（3）班名单', ...pasted])
  await button(page, '保存到本机').tap()
  await page.getByText('第 1 行：这是标题，不是学生姓名').waitFor()
  await type(page, '5年级3班', pasted)
  await glance()
  await save(page)
  const before = await stored(page)
  await phone.open('rollcall.html?c=5年级3班')
  await page.locator('.m-stu').nth(44).waitFor()

  await phone.open('local-roster.html#import')
  // The files write the class as 五（3）班, while the phone has 5年级3班. Both must be taken for the same
  // class, or the import would create a second one.
  const table = [HEADER, ...students.slice(1).map((cells) => ['五（3）班', ...cells])]
  const files = { 'a.csv': gb18030CsvOf(table), 'a.docx': docxOf(table), 'a.xlsx': xlsxOf({ 名单: table }) }
  for (const [name, buffer] of Object.entries(files)) {
    await choose(page, name, buffer, glance)
    await page.getByText(name).waitFor()
    await page.getByText('文件班级「五（3）班」沿用本机「5年级3班」').waitFor()
    // The first block lists the 45 rows of the file under the phone's class name. The second holds
    // pupil 01, who is on the phone but not in the file.
    expect(await page.locator('.editor-lines').allTextContents()).toEqual([
      students
        .slice(1)
        .map((cells) => ['5年级3班', ...cells].join(' / '))
        .join('\n'),
      '5年级3班 / 01 / 学生1',
    ])
  }
  // Only the last of the three files is saved; the first two stop at the preview.
  await button(page, '核对无误，保存到本机').tap()
  await button(page, '确定').tap()
  await page.getByText('名单已保存到本机。').waitFor()
  const after = await stored(page)
  // Pupils 02 to 45 are the 44 on both lists and keep their ids in the same order. Pupil 46 is new
  // and 01 is gone, so 45 remain.
  expect(after.map(({ uid }) => uid).slice(0, 44)).toEqual(before.slice(1).map(({ uid }) => uid))
  expect(after).toHaveLength(45)
})

test('a file that is refused says why and changes nothing; a name that looks like markup stays text', async () => {
  const phone = await openPhone({ as: 'app' })
  const { page } = phone
  const markup = '<img src=x onerror=alert(1)>'
  await phone.open('local-roster.html')
  await type(page, '一班', [`01,${markup}`])
  await save(page)
  const before = await storedText(page)

  const swollen = xlsxOf({ 名单: [HEADER] })
  // In a ZIP archive the central directory entry starts with these four bytes, and the unpacked
  // size stands 24 bytes in. Writing 17 MB there makes a tiny file claim more than the limit of
  // 16.
  swollen.writeUInt32LE(17 * 1024 * 1024, swollen.indexOf('PK\x01\x02') + 24)
  await button(page, '从表格导入').tap()
  // In turn: 3 MB as chosen, 17 MB when unpacked, a name that reads as a formula, and number 01
  // under another name than the saved one.
  for (const [buffer, message] of [
    [Buffer.alloc(3 * 1024 * 1024), '请选择不超过 2 MB 的名单文件'],
    [swollen, '解压后的名单文件超过 16 MB'],
    [xlsxOf({ 名单: [HEADER, ['一班', '02', '=1+1']] }), '名单第 2 行：身份字段过长或含公式样式文本'],
    [xlsxOf({ 名单: [HEADER, ['一班', '01', '别人']] }), '「一班」学号 01 与本机原名单身份冲突'],
  ] as const) {
    await choose(page, 'a.xlsx', buffer)
    await page.getByText(message).waitFor()
    expect(await button(page, '核对无误，保存到本机').count()).toBe(0)
  }
  // The raw text is compared, so even a rewrite with the same pupils in another form would fail.
  expect(await storedText(page)).toBe(before)

  const className = page.getByLabel('班级名称')
  await className.fill('')
  await choose(page, 'roster.xls', readFileSync('src/pe/standard-file/testing/roster.xls'))
  await page.getByText('没有班级列且未填写班级名称').waitFor()
  await className.fill('三（2）班')
  // The file stays chosen. Filling in the class and leaving the field must be enough for it to be
  // read again.
  await className.blur()
  await page.getByText('识别 3 人，1 个班级：三（2）班 3 人').waitFor()

  await choose(page, 'a.xlsx', xlsxOf({ 名单: [HEADER, ['一班', '01', markup]] }))
  // Attached is enough here, because the text may sit in a part of the preview that is folded
  // away.
  await page.getByText(markup).waitFor({ state: 'attached' })
  await phone.open('roster.html')
  // Were the name treated as markup, there would be an image and no such text to tap or heading to
  // find.
  await page.getByText(markup).tap()
  await page.getByRole('heading', { name: markup }).waitFor()
  await phone.open('queue.html?c=一班')
  await button(page, /^逐人认人/).tap()
  await page.getByRole('heading', { name: markup }).waitFor()
})

test.each(['app', 'browser'] as const)(
  'in the %s: a waiting list blocks a second one, a refused one does not, and a namesake is settled',
  async (as) => {
    const phone = await openPairedPhone({ as })
    const { page, computer } = phone
    const send = async () => {
      await button(page, '核对并发送已保存名单').tap()
      await button(page, '确认发送这份已保存名单').tap()
    }
    const namesakes = () => computer.school.students.filter(({ name }) => name === '王浩宇')
    // With booking held, the first list stays received but unsettled, the state in which a second
    // one must be stopped.
    computer.control.commitAfter(null)
    await phone.open('local-roster.html')
    await type(page, '五（3）班', ['01\t王浩宇', '46\t新同学'])
    await save(page)
    await send()
    await page.getByText('电脑已收件，仍待核对入账。').waitFor()
    await button(page, '核对并发送已保存名单').tap()
    await page.getByText('请先处理这笔原名单').waitFor()

    // A refusal settles the waiting list, so the same saved list may be sent again without being
    // typed anew.
    await computer.control.refuse(computer.received()[0]?.qid ?? '')
    await page.getByText('这笔名单需处理').waitFor({ timeout: 30_000 })
    computer.control.commitAfter(0)
    await send()
    await page.getByLabel('王浩宇（手机学号 01；电脑同名 1 人）').selectOption('merge', { timeout: 30_000 })
    await button(page, '确认选择并再次送电脑核对').tap()
    // After merging there is still one 王浩宇 on the computer, now with the phone's number 01.
    await expect.poll(() => namesakes().map((row) => row.student_number), { timeout: 30_000 }).toEqual(['01'])
    // The class had 45 pupils. One of the two sent was merged and the other is new, which makes
    // 46.
    expect(computer.school.students.filter(({ classId }) => classId === 'c503')).toHaveLength(46)
  },
)
