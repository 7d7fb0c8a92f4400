/*
 * Turns tables from spreadsheet, CSV and Word files into scoring standards inside a browser page,
 * and checks that the scripts used for it work on their own. The test builds each file in memory,
 * passes its bytes into the page, and gets back either the errors or the points for a time of
 * 3:40. A second test asks one question of each plain script twice, in an empty page and in Node,
 * and expects the same answer.
 */
import { copyFile, mkdtemp, rm } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { expect, inject, onTestFinished, test } from 'vitest'
import type { PE_ENTRANCE_CORE as EntranceCore } from '../../src/pe/entrance/entrance-core.ts'
import type { PE_ENTRANCE_STANDARDS as Standards } from '../../src/pe/entrance/entrance-standards.ts'
import { blankStandardSheets } from '../../src/pe/entrance/import/template.ts'
import type { DocxConverter, SpreadsheetReader } from '../../src/pe/standard-file/collaborators.ts'
import type { PE_STANDARD_FILE as StandardFile } from '../../src/pe/standard-file/standard-file-core.ts'
import { docxOf, gb18030CsvOf, xlsxOf } from '../support/office-files.ts'
import { openPhone } from '../support/phone.ts'

/**
 * These are types only. The values exist as globals in the page once the scripts are added, so
 * only functions that run there may use them.
 */
declare const PE_ENTRANCE_CORE: typeof EntranceCore
declare const PE_ENTRANCE_STANDARDS: typeof Standards
declare const PE_STANDARD_FILE: typeof StandardFile
declare const XLSX: SpreadsheetReader
declare const mammoth: DocxConverter

const LIBRARIES = [
  'node_modules/@e965/xlsx/dist/xlsx.full.min.js',
  'node_modules/mammoth/mammoth.browser.min.js',
]
const CORES = ['standard-file-core.js', 'entrance-core.js', 'entrance-standards.js']

const { standard, structure, note } = blankStandardSheets()
const [header = [], run = []] = standard
/**
 * The first six cells stay as the blank template has them, and the empty ones after them are
 * filled. The 3:40 is the men's mark that the outcomes below rest on.
 */
const filled = [header, [...run.slice(0, 6), '3:40', '3:50', 240]]
const workbook = xlsxOf({ 评分标准: filled, 结构: structure, 使用说明: note })

/**
 * Merged cells are the point of this table: a name or heading that spans rows or columns has to
 * reach each row of marks it covers.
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

/** In the page: what blocks the file, or what its projects make of 3:40. */
async function outcomeOf({ name, bytes }: { name: string; bytes: number[] }): Promise<string[]> {
  // The bytes cross into the page as plain numbers and become a file again here. Its name goes
  // along with them.
  const file = new File([Uint8Array.from(bytes)], name)
  const readers = { spreadsheet: XLSX, docx: mammoth, html: new DOMParser() }
  const draft = PE_ENTRANCE_STANDARDS.parseStandardSource(await PE_STANDARD_FILE.readFile(file, readers))
  // Errors are given back in place of scores, so one comparison can serve both outcomes.
  if (!draft.ok) return draft.errors
  return PE_ENTRANCE_STANDARDS.parseCustomStandard(draft.rows, draft.structure).projects.map(
    (project) => `${project.name}（${project.gender}）${PE_ENTRANCE_CORE.scoreProject(project, '3:40')} 分`,
  )
}

// No phone page imports a standard: the computer does, with the plain scripts and readers of its own.
test('spreadsheets and Word files become standards, unless two tables disagree', async () => {
  const { page } = await openPhone({ as: 'browser' })
  const cores = CORES.map((file) => join(inject('site'), 'pe', file))
  // Added one after the other, so the libraries and the earlier cores are in place before a later
  // script runs.
  for (const path of [...LIBRARIES, ...cores]) await page.addScriptTag({ path })
  const read = (name: string, file: Buffer) => page.evaluate(outcomeOf, { name, bytes: [...file] })

  // The ending in capitals must be recognised as well.
  expect(await read('标准.XLSX', workbook)).toEqual(['1000米跑（男）10 分'])
  expect(await read('标准.csv', gb18030CsvOf(filled))).toEqual(['1000米跑（男）10 分'])
  // The same 3:40 earns men 9, as their 10 needs 3:30, while for women it is the mark for 10.
  expect(await read('标准.docx', wordFile)).toEqual(['100米游泳（男）9 分', '100米游泳（女）10 分'])
  // The second sheet asks 3:45 where the first asks 3:40 for the same grade. The file must then be
  // refused, with neither sheet winning.
  const other = [header, [...run.slice(0, 6), '3:45']]
  expect(await read('两表.xlsx', xlsxOf({ 甲: filled, 乙: other }))).toEqual([
    '1000米跑同分档在多个来源中冲突',
  ])
})

// Each question is source text whose one free name is core, so the identical words can be run in
// the page and in Node.
test.each([
  ['entrance-core.js', 'PE_ENTRANCE_CORE', 'core.standardFingerprint()', 'fp2:ax1wnb:20'],
  ['entrance-rule.js', 'PE_ENTRANCE_RULE', 'core.validate({}).errors[0]', '缺少受支持的正式总分计算规则'],
  ['entrance-standards.js', 'PE_ENTRANCE_STANDARDS', 'core.getStandard("331000", 2026).max_score', 40],
  ['standard-file-core.js', 'PE_STANDARD_FILE', 'core.normalizeUnit("（秒）").value', 's'],
])('%s works alone in an empty page and through require', async (file, name, question, answer) => {
  const path = join(inject('site'), 'pe', file)
  const { page } = await openPhone({ as: 'browser' })
  await page.addScriptTag({ path })
  expect(await page.evaluate(`(core => ${question})(${name})`)).toBe(answer)

  // Inside this package Node would take the file for a module.
  const folder = await mkdtemp(join(tmpdir(), 'plain-script-'))
  // Registered before the copy is made, so the folder is also removed when a later step fails.
  onTestFinished(() => rm(folder, { recursive: true }))
  await copyFile(path, join(folder, basename(path)))
  const core: unknown = createRequire(import.meta.url)(join(folder, basename(path)))
  expect(new Function('core', `return ${question}`)(core)).toBe(answer)
})
