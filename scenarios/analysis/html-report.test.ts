/*
 * Builds reports as HTML and opens them in a real browser, without the analysis page around them.
 * The tests cover how names and drawings are shown, and the three ways of saving: a plain
 * download, the browser's save dialog and a host object. The dialog and the host are replaced by
 * functions in the page, so that each outcome can be brought about at will. What counts is the
 * text in the status line and the content of the saved file.
 */
import { text } from 'node:stream/consumers'
import { expect, onTestFinished, test } from 'vitest'
import { PE_FITNESS_ANALYSIS } from '../../src/pe/analysis/statistics/fitness-analysis.ts'
import { FitCore } from '../../src/pe/fitness/fitness-core.ts'
import { PE_DETAILED_DATA } from '../../src/pe/report/detailed/pe-detailed-data.ts'
import { PE_REPORT } from '../../src/pe/report/pe-report.ts'
import { sharedBrowser } from '../support/browser.ts'

const HOSTILE = '<img src=x onerror=window.ran=1>'

test('a report shows hostile text as text, folds, and its saved copy keeps the notes', async () => {
  // Three cases in one list: a name that looks like markup with no items, an ordinary student, and
  // a student without a name who is exempt.
  const records = [HOSTILE, '王雨桐', ''].map((name, place) => ({
    match: { name },
    class_text: '七年级2班',
    grade: 7,
    gender: 1,
    items: place ? { run_50m_s: { raw: 8.1, score: 85, grade: '良' } } : {},
    total: { single: { score: 75, grade: '及' } },
    flags: place === 2 ? ['免测'] : [],
  }))
  const detailed = PE_DETAILED_DATA.fitness(
    { records, FA: PE_FITNESS_ANALYSIS, FitCore },
    { includeNames: true },
  )
  const items = [
    { label: '优', value: 5, tone: 'good' },
    { label: '不及', value: 2, tone: 'bad' },
  ] as const
  // The drawing carries an onload handler, so a report that passed it on unchanged would set
  // window.ran.
  const sections = [
    { kind: 'svg', svg: '<svg viewBox="0 0 90 9"><svg/onload="ran=1"></svg></svg>' },
    { kind: 'bar', items },
    { kind: 'chart', type: 'donut', items },
  ] as const
  const context = await (await sharedBrowser()).newContext({ viewport: { width: 360, height: 740 } })
  // Registered right after the context is made, so it is closed even when an expectation fails.
  onTestFinished(() => context.close())
  const page = await context.newPage()
  await page.setContent(
    PE_REPORT.buildHtml({ ...detailed, sections: [...(detailed?.sections ?? []), ...sections] }),
  )
  const people = await page.locator('#fitness-people tbody tr').allTextContents()
  // The text of a row runs its cells together. The third student has no name, so the number takes
  // its place and R003 appears twice.
  expect(people).toEqual([
    expect.stringContaining(`R001${HOSTILE}`),
    expect.any(String),
    expect.stringMatching(/^R003R003.*免测免测$/),
  ])
  expect(await page.locator('#fitness-detail tr', { hasText: 'R001' }).count()).toBe(7)
  // No handler from the name or the drawing has run, and the report fits the 360 pixels of the
  // window.
  expect(await page.evaluate(() => ['ran' in window, document.documentElement.scrollWidth])).toEqual([
    false,
    360,
  ])

  // Both ends of this note are awkward in HTML: a parser drops a line break directly after an
  // opening textarea tag, and the closing tag inside would end the field early. The copy must
  // return the note unchanged.
  const notes = '\n加练 </textarea> 耐力'
  await page.getByLabel('教师补充说明').fill(notes)
  await page.getByRole('button', { name: '全部折叠' }).click()
  const downloading = page.waitForEvent('download')
  await page.getByRole('button', { name: '保存 HTML' }).click()
  const saved = await text(await (await downloading).createReadStream())

  const copy = await context.newPage()
  await copy.setContent(saved)
  expect(await copy.getByLabel('教师补充说明').inputValue()).toBe(notes)
  // The sections were folded before saving, so the copy starts folded, and one click opens just
  // one of them.
  expect(await copy.locator('.section-body:visible').count()).toBe(0)
  await copy.getByRole('button', { name: '总体统计' }).click()
  expect(await copy.locator('.section-body:visible').count()).toBe(1)
})

test('the browser’s save dialog gets the report with its notes, and a closed dialog saves nothing', async () => {
  const context = await (await sharedBrowser()).newContext()
  onTestFinished(() => context.close())
  const page = await context.newPage()
  await page.setContent(PE_REPORT.buildHtml({ title: '五年级/体测', notesStorageKey: null }))
  await page.getByLabel('教师补充说明').fill('下周补测')
  const save = async (dialog: string, words: string) => {
    // Replaces the browser's save dialog before each click with one that behaves as the given code
    // says.
    await page.evaluate(`void (window.showSaveFilePicker = async ({ suggestedName }) => { ${dialog} })`)
    await page.getByRole('button', { name: '保存 HTML' }).click()
    await page.getByRole('status').getByText(words).waitFor()
  }
  // Builds a dialog that accepts the file. write stores the name and the HTML in window.file, and
  // close then runs the given code, so a failure can strike after the writing.
  const fileThat = (close: string) =>
    `return { createWritable: () => ({ write: (html) => (window.file = { suggestedName, html }), close() { ${close} } }) }`
  // The browser raises an AbortError when the user closes the dialog, so this must read as
  // cancelled and not as failed.
  await save(`throw new DOMException('', 'AbortError')`, '已取消保存')
  await save(fileThat(`throw new Error('The disk is full')`), '保存失败')
  await save(fileThat(''), 'HTML 报告已保存到所选位置')
  // The slash of the title may not appear in the suggested file name, and the note must be inside
  // the HTML itself.
  expect(await page.evaluate('file')).toEqual({
    suggestedName: expect.stringMatching(/^五年级[^/]*体测.*\.html$/),
    html: expect.stringContaining('下周补测</textarea>'),
  })
})

test('saving through the host says only what the host confirmed', async () => {
  const context = await (await sharedBrowser()).newContext()
  onTestFinished(() => context.close())
  const page = await context.newPage()
  // Put in place before the report is loaded. Each save stays pending until the test calls
  // window.reply, which gives it time to look at the page meanwhile.
  await page.evaluate(`{
    const save = () => new Promise((resolve) => (window.reply = resolve))
    window.peNativeReportSave = { save, savePdf: save }
  }`)
  await page.setContent(PE_REPORT.buildHtml({ notesStorageKey: null }))
  // A reply of 'saved' with 0 bytes counts as a failure. Words typed while the save is pending
  // aren't in the file, so the message asks for another save.
  for (const [button, reply, typedMeanwhile, words] of [
    ['保存 HTML', { status: 'saved', bytes: 9 }, '', 'HTML 报告已保存到所选位置'],
    ['保存 HTML', { status: 'saved', bytes: 0 }, '', '保存失败'],
    ['保存 PDF', { status: 'saved', bytes: 9 }, '补一句', 'PDF 报告已保存，新增说明请再次保存'],
    ['保存 PDF', { status: 'cancelled' }, '', '已取消保存'],
  ] as const) {
    // Cleared each round, otherwise the wait below would be met at once by the function left from
    // the round before.
    await page.evaluate('window.reply = undefined')
    await page.getByRole('button', { name: button }).click()
    await page.waitForFunction('window.reply !== undefined')
    // Printing is blocked for as long as the host hasn't answered.
    expect(await page.getByRole('button', { name: '打印' }).isDisabled()).toBe(true)
    if (typedMeanwhile) await page.getByLabel('教师补充说明').fill(typedMeanwhile)
    await page.evaluate(`reply(${JSON.stringify(reply)})`)
    await page.getByRole('status').getByText(words).waitFor()
  }
})
