/*
 * Builds spreadsheets and Word tables in memory, feeds them to the file field of
 * kit-standard-file.html and compares the lines that the page lists. The same filled table serves
 * the workbook, the CSV and the conflict between two sheets, so a change to it moves several
 * expectations. The last test leaves that page aside and loads four built scripts one at a time,
 * in a browser page and in Node.
 */
import { copyFile, mkdtemp, rm } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, inject, onTestFinished, test } from 'vitest'
import { blankStandardSheets } from '../src/pe/entrance/import/template.ts'
import { docxOf, gb18030CsvOf, xlsxOf } from './support/office-files.ts'
import { openPhone } from './support/phone.ts'

const { standard, structure, note } = blankStandardSheets()
const [header = [], run = []] = standard
/**
 * The first six cells of the template's row stay and the rest are replaced, which puts 3:40 into
 * the line expected below.
 */
const filled = [header, [...run.slice(0, 6), '3:40', '3:50', 240]]
const workbook = xlsxOf({ 评分标准: filled, 结构: structure, 使用说明: note })

/**
 * Merged cells in both directions. The swimming row spans two lines: 3:40 stands beside 9 in the
 * men's columns and beside 10 in the women's, so a reader that loses a merge gives the wrong score
 * or sex.
 */
const wordFile = docxOf([
  [
    { text: '项目名称', down: 'restart' },
    { text: '男', columns: 2 },
    { text: '女', columns: 2 },
  ],
  [{ down: 'continue' }, '成绩', '得分', '成绩', '得分'],
  [{ text: '100米游泳', down: 'restart' }, '3:30', '10', '3:40', '10'],
  [{ down: 'continue' }, '3:40', '9', '3:50', '9'],
])

async function choose(page: Page, name: string, buffer: Buffer): Promise<string[]> {
  await page.getByLabel('评分标准文件').setInputFiles({ name, buffer, mimeType: 'application/octet-stream' })
  await page.getByRole('listitem').first().waitFor()
  return page.getByRole('listitem').allTextContents()
}

test('spreadsheets and Word files become standards, and each library is fetched with its first file', async () => {
  const phone = await openPhone({ as: 'browser' })
  const fetched: string[] = []
  // Listens before the page opens, so a library loaded too early would be caught. slice(1) drops
  // the whole match and keeps the captured name, "xlsx" or "mammoth".
  phone.page.on('request', (request) =>
    fetched.push(...(/\/(xlsx|mammoth)-/.exec(request.url())?.slice(1) ?? [])),
  )
  await phone.open('kit-standard-file.html')

  // The bytes are those of a good docx; the name alone gets it refused, before any library is
  // fetched.
  expect(await choose(phone.page, '标准.doc', wordFile)).toEqual([
    '请选择 xlsx/xls/csv/docx 文件；旧版 doc 请另存为 docx',
  ])
  expect(fetched).toEqual([])
  expect(await choose(phone.page, '标准.XLSX', workbook)).toEqual(['1000米跑（男）3:40 得 10 分'])
  // The CSV, encoded in GB18030, must give the same line as the workbook without a second fetch.
  expect(await choose(phone.page, '标准.csv', gb18030CsvOf(filled))).toEqual(['1000米跑（男）3:40 得 10 分'])
  expect(fetched).toEqual(['xlsx'])
  expect(await choose(phone.page, '标准.docx', wordFile)).toEqual([
    '100米游泳（男）3:40 得 9 分',
    '100米游泳（女）3:40 得 10 分',
  ])
  expect(fetched).toEqual(['xlsx', 'mammoth'])
})

test('a broken file, two tables that disagree and a library out of reach each say what is wrong', async () => {
  const phone = await openPhone({ as: 'browser' })
  const { page } = phone
  phone.expectError(/ERR_INTERNET_DISCONNECTED/)
  await phone.open('kit-standard-file.html')

  // Goes offline after the page has loaded, so that what fails is the fetch of the library.
  await page.context().setOffline(true)
  expect(await choose(page, '离线.xlsx', workbook)).toEqual(['表格读取组件未能载入，请连上网络后重试'])
  await page.context().setOffline(false)

  // Cut after 100 bytes, in the middle and 30 bytes before the end. Their message differs from the
  // offline one, which also shows that the library could be loaded after the earlier failure.
  for (const length of [100, workbook.length >> 1, workbook.length - 30]) {
    const [message] = await choose(page, `${length}.xlsx`, workbook.subarray(0, length))
    expect(message).toMatch(/^表格文件无法读取/)
  }
  expect((await choose(page, '半个.docx', wordFile.subarray(0, 300)))[0]).toMatch(/^Word 文件无法读取/)

  // Same first six cells as in the filled row, but 3:45 where that has 3:40, so the two sheets
  // disagree on one score.
  const other = [header, [...run.slice(0, 6), '3:45']]
  expect(await choose(page, '两表.xlsx', xlsxOf({ 甲: filled, 乙: other }))).toEqual([
    '1000米跑同分档在多个来源中冲突',
  ])
})

test.each([
  ['entrance-core.js', 'PE_ENTRANCE_CORE', 'core.standardFingerprint()', 'fp2:ax1wnb:20'],
  ['entrance-rule.js', 'PE_ENTRANCE_RULE', 'core.validate({}).errors[0]', '缺少受支持的正式总分计算规则'],
  ['entrance-standards.js', 'PE_ENTRANCE_STANDARDS', 'core.getStandard("331000", 2026).max_score', 40],
  ['standard-file-core.js', 'PE_STANDARD_FILE', 'core.normalizeUnit("（秒）").value', 's'],
])('%s works alone in an empty page and through require', async (file, name, question, answer) => {
  const path = join(inject('site'), 'pe', file)
  const { page } = await openPhone({ as: 'browser' })
  await page.addScriptTag({ path })
  // The question becomes the body of a function of core, for example (core =>
  // core.normalizeUnit("（秒）").value)(PE_STANDARD_FILE), which gives "s".
  expect(await page.evaluate(`(core => ${question})(${name})`)).toBe(answer)

  // Inside this package Node would take the file for a module.
  const folder = await mkdtemp(join(tmpdir(), 'plain-script-'))
  // Registered before the copy, so the folder goes even if a later step throws.
  onTestFinished(() => rm(folder, { recursive: true }))
  await copyFile(path, join(folder, basename(path)))
  const core: unknown = createRequire(import.meta.url)(join(folder, basename(path)))
  expect(new Function('core', `return ${question}`)(core)).toBe(answer)
})
