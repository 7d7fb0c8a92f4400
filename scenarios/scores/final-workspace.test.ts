/*
 * Drives a phone page in a browser against a simulated computer and checks how exams come into
 * being: from ticked projects, from imported tables and from the phone's class list. Each test
 * works the page through its visible labels and reads the outcome from the screen, from what
 * `computer` has received, or from the page's storage. `computer.control` decides when and how a
 * submission is answered, so it is set before the tap it is meant to affect. Two tests start with
 * a paired phone; the other two start from `openPhone`, and one of those connects the computer
 * half-way.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { MHub } from '../../src/pe/m/hub/mhub-api.ts'
import { ARRIVAL, button, FINAL } from '../support/final-page.ts'
import { chooseLargeFile } from '../support/large-file.ts'
import { docxOf, gb18030CsvOf, xlsxOf } from '../support/office-files.ts'
import { openPairedPhone } from '../support/pairing.ts'
import { openPhone } from '../support/phone.ts'

declare const MHUB: MHub

/**
 * The MIME type is deliberately neutral, so the page has to tell the format from the name or the
 * bytes.
 */
const choose = (page: Page, label: string, name: string, buffer: Buffer) =>
  page
    .getByLabel(label, { exact: true })
    .setInputFiles({ name, mimeType: 'application/octet-stream', buffer })

/**
 * Opens the outer fold, then the one inside it whose summary contains `fold`. A tap on an open
 * summary closes it, so call this only while both are closed, as they are after a fresh open.
 */
async function openTools(page: Page, fold: string): Promise<void> {
  await page.getByText('更多（导入表格、没连电脑时登记）').tap()
  await page.locator('summary', { hasText: fold }).tap()
}

test('without an exam: two projects are saved, the app is ended, and the entry screen comes up on the one new exam', async () => {
  const phone = await openPairedPhone({ as: 'app', size: 'cheap' })
  const { page, computer } = phone
  computer.control.removeExams()
  // With null the computer leaves a submission undecided, so the page below is closed while its
  // projects are still waiting for an answer.
  computer.control.commitAfter(null)
  await phone.open(FINAL)
  // The first save is made with nothing ticked, to show that an empty choice is refused before the
  // 1 to 80 limit is met.
  await button(page, '设置测试项目').tap()
  await button(page, '保存这些项目').tap()
  await page.getByText('项目未确认同步：请选择 1～80 个项目；请核对后重试。').waitFor()
  for (const name of ['跳绳（次）', '立定跳远（厘米）']) await page.getByLabel(name).check()
  await button(page, '保存这些项目').tap()
  await button(page, '查看电脑保存结果').waitFor()
  await page.close()

  computer.control.commitAfter(0)
  const again = await phone.newTab()
  await phone.open(FINAL, again)
  await again.getByText('电脑成绩册已收到项目，请按').waitFor(ARRIVAL)
  await expect
    .poll(() => again.locator('.se-chip').allTextContents(), ARRIVAL)
    .toEqual(['跳绳', '立定跳远', '＋ 测试项目'])
  // One entry proves that neither the refused empty save nor the reopened page sent a second
  // configuration.
  expect(computer.received().map(({ type }) => type)).toEqual(['final_config'])

  // Another one is refused, which locks nothing; the one after it is made.
  computer.control.commitAfter(null)
  await button(again, '＋ 测试项目').tap()
  for (const name of ['补考', '补考二']) {
    await button(again, '再建一次新考试').tap(ARRIVAL)
    await again.getByLabel('50米（秒）').check()
    // The name field sits in a fold that may still be open from the first round. Tapping it
    // regardless would close it and hide the field.
    if (!(await again.getByLabel('考试名称').isVisible()))
      await again.locator('summary', { hasText: '更多设置' }).last().tap()
    await again.getByLabel('考试名称').fill(name)
    await button(again, '保存这些项目').tap()
    // Only the first exam goes through the refusal; the second leaves the loop here and is awaited
    // below.
    if (name !== '补考') break
    await expect.poll(() => computer.received().length, ARRIVAL).toBe(2)
    // Index 1 is the refused exam, because index 0 is still the `final_config` from the first
    // part. The answer can be given by hand here since automatic commits are off.
    await computer.control.refuse(computer.received()[1]?.qid ?? '', '本学期已结课')
    await button(again, '查看电脑保存结果').tap()
    await again.getByText('电脑保存失败：本学期已结课').waitFor(ARRIVAL)
    // Commits are switched on again before the second name is submitted; otherwise the new exam
    // would never show up.
    computer.control.commitAfter(0)
  }
  await again.locator('#final-batch-label', { hasText: '补考二' }).waitFor(ARRIVAL)
})

test('a score file with one wrong number is held against the exam, and nothing is sent', async () => {
  const phone = await openPairedPhone({ as: 'browser' })
  const { page, computer } = phone
  await phone.open(FINAL)
  await openTools(page, '导入当前考试的成绩')
  // 50301 matches the roster and 50399 does not, which gives two students but one error. That
  // single error keeps the whole file from being submitted.
  const rows = [
    ['班级', '学号', '姓名', '跳绳'],
    ['五年级3班', '50301', '王浩宇', 120],
    ['五年级3班', '50399', '李梓涵', 131],
  ]
  await choose(page, '选择期末成绩文件', '跳绳.xlsx', xlsxOf({ 成绩: rows }))
  await page.getByText('识别 2 名学生、1 个项目；1 个错误。').waitFor()
  await page.getByText('50301 王浩宇 · 五年级3班 · 电脑名册已核对').waitFor()
  await page.getByText('50399 李梓涵 · 五年级3班 · 身份待核对').waitFor()
  expect(await button(page, '文件提交暂不可用').isDisabled()).toBe(true)
  expect(computer.received()).toEqual([])
})

test('without a computer three files become exams; one is sent, adopted and corrected; bad files change nothing', async () => {
  const phone = await openPhone({ as: 'app' })
  const { page, computer } = phone
  await phone.open('final.html')
  await openTools(page, '导入表格或在手机登记')
  const head = ['班级', '学号', '姓名', '跳绳得分', '跳远得分']
  // The second student has no jump score, so each import should count one complete total and one
  // pending.
  const students = [
    ['五年级3班', '50301', '王浩宇', '40', '50'],
    ['五年级3班', '50302', '李梓涵', '30', ''],
  ]
  // The same columns as `head`, but with the heading split over two rows, so the reader has to
  // join 跳绳 with the 得分 below it.
  const twoRows = [
    ['班级', '学号', '姓名', '跳绳', '跳远'],
    ['', '', '', '得分', '得分'],
  ]
  const files = {
    '甲.xlsx': xlsxOf({ 成绩: [...twoRows, ...students] }),
    '乙.csv': gb18030CsvOf([head, ...students]),
    '丙.docx': docxOf([head, ...students]),
  }
  const preview = page.locator('#local-final-preview')
  for (const [name, file] of Object.entries(files)) {
    await choose(page, '选择成绩文件', name, file)
    await preview.getByText('识别 2 人、2 个项目；错误 0 条。').waitFor()
    await preview.getByLabel('考试名称').fill(name)
    // Both columns are taken as direct points out of 50, so the full total is 100. 王浩宇 gets 40 +
    // 50 = 90, and as the only complete student also sets the average of 90.
    for (const at of [0, 1]) {
      await preview.getByLabel('本列口径').nth(at).selectOption('direct')
      await preview.getByLabel('项目满分').nth(at).fill('50')
    }
    await preview.getByLabel('我已核对班级').check()
    await preview.getByRole('button', { name: '在手机新建考试' }).tap()
    // The preview has to be gone before the next file is chosen, or the next round could fill in
    // the old one.
    await preview.waitFor({ state: 'detached' })
    await page.getByText('有效总评 1 人；待补录/待核对 1 人；平均总评 90 分').waitFor()
  }
  expect(await page.getByLabel('切换考试').locator('option').count()).toBe(3)

  // Returns the raw stored text, so the later comparison notices any change at all, not just a
  // different number of exams.
  const stored = () =>
    page.evaluate(
      () => Object.entries(localStorage).find(([key]) => key.startsWith('pe-m-final-local-batches'))?.[1],
    )
  const before = await stored()
  // Sheets 表0 to 表30 make 31, each with valid contents, so only their number can be the reason for
  // refusal.
  const sheets = Object.fromEntries(Array.from({ length: 31 }, (_, at) => [`表${at}`, [head, ...students]]))
  const input = page.getByLabel('选择成绩文件', { exact: true })
  // 9 << 20 is 9 MiB, just above the 8 MB the message names.
  await input.evaluate(chooseLargeFile, { name: '大.xlsx', size: 9 << 20 })
  await page.getByText('文件读取失败：文件超过 8 MB').waitFor()
  for (const [name, file, message] of [
    ['多.xlsx', xlsxOf(sheets), /文件读取失败：.*30|表格过多|工作表/],
    ['式.xlsx', xlsxOf({ 成绩: [head, ['五年级3班', '50301', '王浩宇', '=1+1', '50']] }), /错误：.*公式/],
  ] as const) {
    await choose(page, '选择成绩文件', name, file)
    await page.getByText(message).waitFor()
  }
  await page.getByText('文件还有错误，暂不能建批。').waitFor()
  expect(await stored()).toBe(before)

  // The callback runs inside the page and cannot see the test's variables, so the address is
  // handed over as an argument.
  await page.evaluate((address) => MHUB.connectComputer(address), computer.pairingAddress)
  await phone.open(FINAL)
  await openTools(page, '导入表格或在手机登记')
  await button(page, '送到电脑等待确认').tap()
  await button(page, '查看电脑保存结果').tap()
  await page.getByText('电脑已收到这次考试，但还没确认保存').waitFor()
  // Receiving a transfer and adopting it are separate steps. The screen must not speak of the
  // gradebook until the second one has happened.
  await computer.control.adoptTransfer(computer.transfers()[0]?.transferId ?? '')
  await button(page, '查看电脑保存结果').tap()
  await page.getByText('已存到电脑成绩册').waitFor()
  // Index 1 is the second option, 李梓涵. A jump score of 40 completes that total: 30 + 40 = 70, and
  // the average becomes (90 + 70) / 2 = 80.
  await page.getByLabel('学生', { exact: true }).selectOption({ index: 1 })
  await page.getByLabel('项目', { exact: true }).selectOption('跳远')
  await page.getByLabel('原值 / 分数').fill('40')
  await button(page, '保存更正').tap()
  await page.getByText('只保存在手机里，还没发到电脑').waitFor()
  await page.getByText('有效总评 2 人；待补录/待核对 0 人；平均总评 80 分').waitFor()

  await page.locator('summary', { hasText: '用手机名单建考试' }).tap()
  await page.getByLabel('坐位体前屈', { exact: true }).check()
  await page.getByLabel('我已确认当前班级名单').check()
  await button(page, '在手机新建考试').tap()
  await page.getByText('45 人 · 1 项').waitFor()
  // Deleting the 45-student exam must bring back the imported one with 2 students and 2 projects,
  // not leave the screen empty.
  await button(page, '删除手机里的考试').tap()
  await page.getByRole('dialog').getByRole('button', { name: '删除' }).tap()
  await page.getByText('2 人 · 2 项').waitFor()
})

test('each library is fetched with its first file; one out of reach and a broken file say what is wrong', async () => {
  const phone = await openPhone({ as: 'browser' })
  const { page } = phone
  phone.expectError(/ERR_INTERNET_DISCONNECTED/)
  const fetched: string[] = []
  // Adds the library's name when a matching request completes and nothing for other addresses. A
  // request that fails offline never finishes, so it is not counted.
  page.on('requestfinished', (request) =>
    fetched.push(...(/\/(xlsx|mammoth)-/.exec(request.url())?.slice(1) ?? [])),
  )
  const rows = [
    ['班级', '学号', '姓名', '跳绳'],
    ['五年级3班', '50301', '王浩宇', '120'],
  ]
  const [workbook, wordFile] = [xlsxOf({ 成绩: rows }), docxOf(rows)]
  const BROKEN = /文件无法读取/
  const READ = '识别 1 名学生、1 个项目'
  const read = async (name: string, file: Buffer, words: string | RegExp) => {
    await choose(page, '选择期末成绩文件', name, file)
    await page.getByText(words).waitFor()
  }
  await phone.open(FINAL)
  await openTools(page, '导入当前考试的成绩')

  // The bytes are a valid docx, so the refusal comes from the .doc ending alone, and no library is
  // loaded for it.
  await read('成绩.doc', wordFile, /旧版 doc/)
  await page.context().setOffline(true)
  await read('离线.xlsx', workbook, '表格读取组件未能载入，请连上网络后重试')
  await page.context().setOffline(false)
  expect(fetched).toEqual([])
  // The workbook is cut near its start, in the middle and just before its end. The good CSV in
  // between replaces the previous error on screen; without it the wait for `BROKEN` could be met
  // by the message of the round before.
  for (const length of [100, workbook.length >> 1, workbook.length - 30]) {
    await read('成绩.csv', gb18030CsvOf(rows), READ)
    await read('半个.xlsx', workbook.subarray(0, length), BROKEN)
  }
  // The upper-case ending must be accepted too. After three broken workbooks and this one, the
  // library has still been fetched just once.
  await read('成绩.XLSX', workbook, READ)
  expect(fetched).toEqual(['xlsx'])
  await read('半个.docx', wordFile.subarray(0, 300), BROKEN)
  await read('成绩.docx', wordFile, READ)
  expect(fetched).toEqual(['xlsx', 'mammoth'])
})
