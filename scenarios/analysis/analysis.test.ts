/*
 * Tests the analysis page from its sources to its reports: built-in demos, imported files, results
 * waiting on the phone and snapshots from the paired computer. The helpers unfold the sources,
 * load data and read the headline numbers, and the tests compare these with known values. Several
 * tests change the account, the network or the replies partway, to check that nothing shown or
 * stored reaches the wrong teacher. Reports are checked through the files they produce.
 */
import { buffer } from 'node:stream/consumers'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { generate } from '../../src/pe/analysis/demo/generate.ts'
import { FIFTH, PATIENT, results, says, type, walkAway } from '../support/fitness.ts'
import { chooseLargeFile } from '../support/large-file.ts'
import { openPairedPhone } from '../support/pairing.ts'
import { openPhone } from '../support/phone.ts'

const HOSTILE = '<img src=x onerror=alert(1)>'

const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).first().tap()
/**
 * Line breaks and runs of blanks become single spaces, so the expected figures can be written as
 * one line.
 */
const numbers = async (page: Page) =>
  (await page.locator('.an-numbers').first().innerText()).replace(/\s+/g, ' ')
/**
 * The figures are redrawn after a load, so they are read repeatedly until the expected words
 * appear.
 */
const showsNumbers = (page: Page, words: string) => expect.poll(() => numbers(page), PATIENT).toContain(words)

/**
 * Can be called in whatever state the sources are: it taps a toggle or a fold just when that one
 * is closed, since a tap on an open one would close it. The first wait is needed because count()
 * doesn't wait and would report 0 on a page not yet drawn.
 */
async function unfoldSources(page: Page, fold?: string): Promise<void> {
  await page.getByLabel('资料来源').waitFor()
  const toggle = page.getByRole('button', { name: '换来源', expanded: false })
  if (await toggle.count()) await toggle.tap()
  const summary = page.locator('details:not([open]) > summary', { hasText: fold ?? '' })
  if (fold && (await summary.count())) await summary.tap()
}

async function demo(page: Page, name: string): Promise<void> {
  await unfoldSources(page, '用演示数据试一试')
  await press(page, name)
  // The file field leaves the document once the data is taken, so its absence marks the end of the
  // load.
  await page.getByLabel('分析数据包').waitFor({ state: 'detached' })
}

async function importText(page: Page, text: string): Promise<void> {
  await unfoldSources(page)
  const file = { name: '数据包.json', mimeType: 'application/json', buffer: Buffer.from(text) }
  await page.getByLabel('分析数据包').setInputFiles(file)
}

async function downloaded(page: Page, start: () => Promise<void>): Promise<Buffer> {
  // The wait is set up before start runs, because a download that begins at once would otherwise
  // be missed.
  const [download] = await Promise.all([page.waitForEvent('download'), start()])
  return buffer(await download.createReadStream())
}

test('the demos give their known numbers, and each count opens its students', async () => {
  const phone = await openPhone({ as: 'browser', size: 'small' })
  const { page } = phone
  await phone.open('analysis.html')
  await demo(page, '体测·一个班')
  // The rates follow from the counts: 20/41 is 48.8 %, 40/41 is 97.6 % and 1/41 is 2.4 %.
  await showsNumbers(page, '48.8% 优良率 20/41 97.6% 及格率 40/41 2.4% 不及格率 1/41 79 平均分')
  await press(page, /^17 总评待判/)
  expect(await page.locator('details[open] [data-analysis-record]').count()).toBe(17)
  // The opened group has to be brought into view: the lower edge of its heading must lie above the
  // bottom of the window.
  const isOnScreen = (summary: Element) => summary.getBoundingClientRect().bottom < innerHeight
  expect(await page.locator('.an-audit [open] > summary').evaluate(isOnScreen)).toBe(true)
  await press(page, '本页核对原始值')
  await page.getByRole('dialog').getByText('缺测').first().waitFor()
  await press(page, '关闭')
  // The name is searched in Latin letters and finds 段嘉.
  await page.getByRole('textbox', { name: '查一个学生' }).fill('duanjia')
  await page.getByRole('button', { name: '段嘉' }).first().waitFor()
  expect(await page.getByRole('link', { name: '去登录' }).getAttribute('href')).toBe('account.html')

  // In the text for the two teams, 88.3 % belongs to the second one: 233/264. The 236/264 before
  // it is the first team's count.
  for (const [name, words] of [
    ['期末·一个班', '51 有效总评 51/60'],
    ['两支训练队', '236/264 88.3% 合成·田径二队 出勤率 233/264'],
    ['中考·两次模拟', '120 测试人次 每人每次一条 0 有效总分'],
  ] as const) {
    await demo(page, name)
    await showsNumbers(page, words)
    // A document no wider than 320 pixels means that the page doesn't scroll sideways on this
    // small screen.
    expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(320)
  }
  await says(page, '提分差距')
  await unfoldSources(page, '用演示数据试一试')
  await page.getByLabel('中考演示用的标准').selectOption('330100')
  await demo(page, '中考·两次模拟')
  await says(page, '该标准表尚未通过核验')
  expect(await page.locator('.an-table tbody tr').count()).toBe(120)

  await page.clock.install()
  // Pausing the clock keeps the school-wide demo from finishing before it is cancelled. The target
  // lies a minute ahead because pauseAt moves only forward.
  await page.clock.pauseAt(Date.now() + 60_000)
  await unfoldSources(page, '用演示数据试一试')
  await press(page, '体测·全校')
  await press(page, '取消')
  // Gives a leftover timer the chance to fire. The earlier demo must still be shown afterwards.
  await page.clock.runFor(1000)
  await says(page, '合成演示·体育中考')
})

test('a saved report is exported and stays its teacher’s; the detailed one keeps its note', async () => {
  const phone = await openPhone({ as: 'app' })
  const { page, app } = phone
  await phone.open('analysis.html')
  await demo(page, '体测·全校')
  await page.getByRole('group', { name: '对比' }).getByRole('button', { name: '春季' }).tap()
  await says(page, '299 人可比')
  // The first word is the rate of excellent and good results; it is looked for in the saved report
  // later on.
  const excellent = (await numbers(page)).split(' ')[0] ?? ''

  await press(page, '打开详细数据报告')
  await says(page, '正在生成详细数据报告')
  const report = page.frameLocator('#m-detailed-report > iframe')
  await report.locator('#teacherNotes').fill('下周补测 <b>')
  // Closing and reopening must not rebuild the report without the note.
  await press(page, '关闭')
  await press(page, '打开详细数据报告')
  expect(await report.locator('#teacherNotes').inputValue()).toBe('下周补测 <b>')
  await report.locator('#teacherNotes').focus()
  expect(await page.locator('#pe-account-resume-guard').count()).toBe(0)
  await phone.leave()
  await phone.comeBack()
  const html = String(await downloaded(page, () => report.getByRole('button', { name: '保存 HTML' }).tap()))
  for (const words of ['R550', '全量 550 行', excellent, '虚构样例']) expect(html).toContain(words)
  // The saved file is opened by itself in a new tab, so the note and the folding must work from
  // the file alone.
  const copy = await phone.newTab()
  await copy.setContent(html)
  expect(await copy.locator('#teacherNotes').inputValue()).toBe('下周补测 <b>')
  await press(copy, '全部折叠')
  expect(await copy.locator('table:visible').count()).toBe(0)
  await copy.close()
  await press(page, '关闭')

  await press(page, '保存这份报告')
  await says(page, '报告已保存在本机')
  await phone.open('analysis.html?history=1')
  const text = String(await downloaded(page, () => press(page, '导出文字')))
  expect(text.split('\n')[1]).toContain('演示数据')
  expect(text).toContain('299 人可比')
  // In a PNG, the width is a big-endian number at byte 16, after the signature and the head of the
  // first chunk.
  expect((await downloaded(page, () => press(page, '导出图片'))).readUInt32BE(16)).toBe(750)
  await says(page, '已开始下载')

  await phone.leave()
  app.set('otherTeacher')
  // The page reloads when it finds another teacher. That can cut comeBack short, so its failure is
  // ignored, and the wait for the load has to start beforehand.
  await Promise.all([page.waitForEvent('load'), phone.comeBack().catch(() => undefined)])
  await says(page, '还没有保存过报告')
})

test.each(['teacher', 'signedOut'] as const)('a file outlasts its picker (%s)', async (state) => {
  const phone = await openPhone({ as: 'app', state })
  const { page } = phone
  const feed = generate('fitness-class-60')
  // Changes the generated data in place: one student gets a name that looks like markup, and the
  // set is marked as truncated so that the warning can be checked.
  Object.assign(feed?.fitness.batches[0]?.records[0] ?? {}, { name: HOSTILE })
  Object.assign(feed?.fitness ?? {}, { truncated: true })
  await phone.open('analysis.html')
  await unfoldSources(page)
  // A phone's file picker puts the app in the background, so the file arrives between leaving and
  // coming back.
  await phone.leave()
  await page.getByLabel('分析数据包').setInputFiles({
    name: '数据包.json',
    mimeType: 'application/json',
    buffer: Buffer.from(JSON.stringify(feed)),
  })
  await phone.comeBack()
  await showsNumbers(page, '20/41')
  await says(page, '被截断')
  await page.getByRole('textbox', { name: '查一个学生' }).fill('<img')
  await press(page, HOSTILE)
  await page.getByRole('dialog', { name: HOSTILE }).waitFor()
  expect(await page.locator('img').count()).toBe(0)
  await press(page, '关闭')

  await unfoldSources(page)
  // 6 << 20 is 6,291,456 bytes, which the page must turn down for its size.
  await page.getByLabel('分析数据包').evaluate(chooseLargeFile, { name: '数据包.json', size: 6 << 20 })
  await says(page, '文件过大')
  await importText(page, JSON.stringify({ ...feed, version: 2 }))
  await says(page, '版本不支持：2')
  // A refused file leaves the report that was there before untouched.
  await showsNumbers(page, '20/41')
  await importText(page, JSON.stringify({ ...feed, fitness: { batches: [null] } }))
  await says(page, '「体质健康」的记录无法读取')
})

test('a name that looks like markup is text in the audit card and the reports', async () => {
  const phone = await openPhone({ as: 'app' })
  const { page } = phone
  const feed = generate('fitness-class-60')
  Object.assign(feed?.fitness.batches[0]?.records[0] ?? {}, { name: HOSTILE })
  await phone.open('analysis.html')
  await importText(page, JSON.stringify(feed))
  await page.locator('.an-audit').waitFor()
  // The students' names are inside folded groups, so each group is opened before the name is
  // sought.
  for (const group of await page.locator('.an-audit summary').all()) await group.tap()
  await page.locator('.an-audit li span', { hasText: HOSTILE }).first().waitFor()
  expect(await page.locator('img[src="x"]').count()).toBe(0)

  // Ticked before the report is opened, since the name has to appear in it.
  await page.getByText('详细报告里显示学生姓名').tap()
  await press(page, '打开详细数据报告')
  const report = page.frameLocator('#m-detailed-report > iframe')
  await report.locator('#fitness-people td', { hasText: HOSTILE }).waitFor()
  const html = String(await downloaded(page, () => report.getByRole('button', { name: '保存 HTML' }).tap()))
  // The saved file must hold the name in escaped form and nowhere as a real tag.
  expect(html).toContain('&lt;img src=x')
  expect(html).not.toContain('<img src=x')
  // Without a screen, the dialog itself cannot open.
  await report.locator('body').evaluate(() => void Object.assign(window, { print: () => {} }))
  await report.getByRole('button', { name: '打印 / 存 PDF' }).tap()
  await report.getByText('已请求浏览器打开打印面板').waitFor()
  await press(page, '关闭')

  // The personal report is a separate path from the class report, so the same name is followed
  // through its text and image exports too.
  await page.getByRole('textbox', { name: '查一个学生' }).fill('<img')
  await press(page, HOSTILE)
  await press(page, '保存个人报告')
  await says(page, '报告已保存在本机')
  await phone.open('analysis.html?history=1')
  expect(String(await downloaded(page, () => press(page, '导出文字')))).toContain(HOSTILE)
  expect((await downloaded(page, () => press(page, '导出图片'))).readUInt32BE(16)).toBe(750)
  expect(await page.locator('img[src="x"]').count()).toBe(0)

  await press(page, '删除')
  await press(page, '确定')
  await says(page, '还没有保存过报告')
})

test('results are analysed from the outbox out of reach, and from the computer once booked', async () => {
  const phone = await openPairedPhone({ as: 'app' })
  const { page, app, computer } = phone
  app.approveComputer()
  await phone.open(`${FIFTH}&p=rope_skip_1min`)
  await page.locator('#single-list .m-score').first().waitFor()
  // The phone goes out of reach before the first result is entered, so that the results stay in
  // the outbox. The returned function ends this.
  const walkBack = walkAway(phone)
  await page.locator('#single-list .m-score').first().tap()
  for (let student = 0; student < 45; student++) {
    // Enters the values 50 to 94, one for each of the 45 students.
    await type(page, String(50 + student))
    await page.locator('#lapbtn').tap()
  }
  await says(page, '待同步 45 条')
  await page.getByText('更多设置').tap()
  await page.getByRole('link', { name: '查看本班分析' }).tap()
  // None of the 45 has a final verdict yet, so the failure rate has nothing to divide by and shows
  // as 0/0.
  await showsNumbers(page, '不及格率 0/0')
  await showsNumbers(page, '45 总评待判 共 45 条')
  await says(page, /^五年级3班 · /)

  walkBack()
  await phone.open(FIFTH)
  await expect.poll(() => results(computer).length, PATIENT).toBe(45)
  // A record stays on the phone until its receipt says that it is booked.
  const qids = JSON.stringify(computer.received().map(({ qid }) => qid))
  // Runs in the page: it asks for the receipts of the received records and then lists the storage
  // keys that are left.
  const stillKept = `MHUB.refreshReceipts(${qids}).then(() => Object.keys(localStorage).join())`
  await expect.poll(() => page.evaluate(stillKept), PATIENT).not.toContain('pe-m-queue-item:')
  await phone.open('analysis.html?c=五年级3班')
  await says(page, '手机上没有待传的')
  await unfoldSources(page, '读取电脑资料')
  // Wraps the call so that each reply is also kept in window.crossed. The original is taken out
  // first, since the wrapper has to call it. Replies from before this point aren't recorded.
  await page.evaluate(`{
      const { call } = peAnalysisHistory
      window.crossed = []
      peAnalysisHistory.call = (...asked) => call(...asked).then((reply) => (crossed.push(reply), reply))
    }`)
  await press(page, '读取电脑快照')
  await showsNumbers(page, '共 45 条')
  const crossed = String(await page.evaluate('JSON.stringify(crossed)'))
  expect(crossed).toContain('rope_skip_1min')
  // The student numbers are searched with their quotes, so that a short one doesn't match inside a
  // longer value.
  const secrets = computer.school.students.flatMap((one) => [`"${one.student_number}"`, one.guardian_phone])
  // Collects the forbidden texts that did cross, so that a failure names them instead of just
  // saying false.
  expect(['student_number', 'guardian_phone', ...secrets].filter((text) => crossed.includes(text))).toEqual(
    [],
  )
  await page.getByRole('tab', { name: '体育中考' }).tap()
  await says(page, '这份资料不包含「体育中考」')

  computer.control.chooseAnalysisScope('team')
  await press(page, '重新读取')
  await showsNumbers(page, '出勤率')
  // The earlier string was a copy taken at that moment, so the list is read again to include the
  // attendance reply.
  const withAttendance = String(await page.evaluate('JSON.stringify(crossed)'))
  expect(withAttendance).toContain('"leave"')
  // The kind of absence may reach the phone, but the reason for it may not.
  expect(withAttendance).not.toMatch(/"reason"|感冒/)

  computer.control.chooseAnalysisScope('entrance')
  await press(page, '重新读取')
  await showsNumbers(page, '平均总分')

  await unfoldSources(page, '读取电脑资料')
  await page.getByLabel('电脑地址').fill('192.168.1.50')
  await press(page, '读取电脑快照')
  await says(page, '电脑地址的格式不对')
  await press(page, '读取任务登记')
  await says(page, /条登记，\d+ 条纳入分析/)

  // Alters the first school year in a reply, so that a year beginning with 2 begins with 3. The
  // content then no longer fits its digest, and the page must say so.
  await page.evaluate(`{
      const { call } = peAnalysisHistory
      peAnalysisHistory.call = async (...asked) =>
        JSON.parse(JSON.stringify(await call(...asked)).replace('"schoolYear":"2', '"schoolYear":"3'))
    }`)
  await press(page, '重新读取')
  await says(page, '本机任务摘要不一致')
})

test('the class at hand is found in a workbook, and compared with a batch that has ids', async () => {
  const phone = await openPairedPhone({ as: 'browser' })
  const { page } = phone
  const feed = generate('fitness-school-1000')
  // filter makes new lists but keeps the same row objects, so the changes below also alter the
  // feed that is imported later.
  const [spring, workbook] = (feed?.fitness.batches ?? []).map(({ records }) =>
    records.filter((row) => row.class_text?.startsWith('五')),
  )
  for (const row of spring ?? []) {
    if (row.class_text === '五(1)班') Object.assign(row, { classId: 'c503', class_text: '五年级3班' })
  }
  // The workbook's rows get a class name written with a digit and no id, while the page is opened
  // for 五年级3班. The class must therefore be found by its name, and the spring batch carries the id
  // as well.
  for (const row of workbook ?? []) row.class_text = row.class_text === '五(1)班' ? '5年级3班' : '5年级2班'
  await phone.open('index.html?tab=class&c=五年级3班&cid=c503')
  await press(page, '查看成绩分析')
  await importText(page, JSON.stringify(feed))
  await showsNumbers(page, '共 55 条')
  await says(page, /^5年级3班 · .*秋季/)
  await page.getByRole('group', { name: '对比' }).getByRole('button', { name: '春季' }).tap()
  await says(page, /^\d+ 人可比/)
})

test('a slow read shows nothing to the teacher who signs in meanwhile', async () => {
  const phone = await openPairedPhone({ as: 'app' })
  const { page, app, computer } = phone
  app.approveComputer()
  await phone.open('analysis.html')
  await unfoldSources(page, '读取电脑资料')
  // Holds the reply back for three seconds, so that the change of teacher falls in the middle of
  // the read.
  computer.control.delayReplies(3000)
  await press(page, '读取电脑快照')
  await says(page, '正在读取电脑资料')
  app.set('otherTeacher')
  app.push({ event: 'analysisScopeInvalidated' })
  await says(page, '读取已取消')
  await press(page, '重新核对')
  await page.locator('#pe-account-resume-guard').waitFor({ state: 'detached' })
  await says(page, '手机上没有待传的')
  // Checked after the page has settled for the new teacher: no figures from the cancelled read may
  // be shown.
  expect(await page.locator('.an-numbers').count()).toBe(0)
})
