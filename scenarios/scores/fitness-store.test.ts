/*
 * Runs the desk page's fitness store in a real browser, by importing and exporting files and by
 * calling the page's own `FitCore`. `newBrowser` gives windows that share one storage, which lets
 * tests set two of them against each other, while a second call starts with empty storage. Files
 * go in through `choose` and come out through `downloaded`. What was saved is read back with
 * `newestBatch` and compared with the sample students it was made from.
 */
import { buffer } from 'node:stream/consumers'
import { read, utils } from '@e965/xlsx'
import type { Page } from 'playwright-core'
import { expect, inject, onTestFinished, test } from 'vitest'
import { sender } from '../../src/pe/fitness/inbound/testing/sender.ts'
import type { FitnessDetailRecord } from '../../src/pe/fitness/record.ts'
import { createBuiltinRulePackage } from '../../src/pe/fitness/rules/package.ts'
import { startComputer } from '../../stand-ins/computer/index.ts'
import { primarySchool, sampleWorkbooks } from '../../stand-ins/computer/school/fitness/samples.ts'
import { testedStudents } from '../../stand-ins/computer/school/fitness/students.ts'
import type { Core } from '../../stand-ins/computer/school/fitness/workbooks.ts'
import { sharedBrowser } from '../support/browser.ts'
import { xlsxOf } from '../support/office-files.ts'

/**
 * Exists in the page, not in the test process, so it can be used only inside callbacks given to
 * `evaluate`.
 */
declare const FitCore: Core

const EXEMPT = {
  seq: 2,
  grade: 5,
  grade_text: '五年级',
  class_text: '5年级1班',
  name: '李浩轩',
  note: '病假',
}

/** Opens windows of one new browser at the desk. */
async function newBrowser(): Promise<() => Promise<Page>> {
  // Computer and browser context are made once per call, and the returned function adds windows to
  // that same context. Both are closed when the test finishes, the context first.
  const computer = await startComputer({ site: inject('site') })
  const context = await (await sharedBrowser()).newContext()
  onTestFinished(() => context.close().then(computer.close))
  return async () => {
    const page = await context.newPage()
    await page.goto(computer.fitnessDeskAddress)
    return page
  }
}

/**
 * Loads the bytes through the labelled file field, waits until the status shows the expected
 * answer, and returns the remarks listed under it. An empty array therefore means the import had
 * nothing to remark.
 */
async function choose(page: Page, label: string, bytes: Uint8Array | undefined, answer: string) {
  await page.getByLabel(label).setInputFiles({ name: 'file', mimeType: '', buffer: Buffer.from(bytes ?? []) })
  await page.getByRole('status').getByText(answer).waitFor()
  return page.getByRole('status').getByRole('listitem').allTextContents()
}

async function downloaded(page: Page, button: string): Promise<Buffer> {
  // The wait starts before the click. Were the click awaited first, the download could begin
  // before anything listened for it.
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    page.getByRole('button', { name: button }).click(),
  ])
  return buffer(await download.createReadStream())
}

const importSample = (page: Page, name: string, answer: string) =>
  choose(page, '导入表格', sampleWorkbooks.get(name)?.(), answer)

async function newestBatch(page: Page): Promise<FitnessDetailRecord[]> {
  // The first batch in the index is taken as the newest. Records cross from the page as JSON text,
  // and without a batch the outcome is an empty list, which the menu test below relies on.
  const text = await page.evaluate(async () =>
    JSON.stringify(await FitCore.STORE.loadBatch(FitCore.STORE.index().batches[0]?.batch_id ?? '')),
  )
  return JSON.parse(text)
}

/**
 * Reduces records to what must survive a trip through a workbook. Results become lines such as
 * `run_50m_s 8.4 100` and are sorted, so the order of items doesn't count.
 */
const gist = (records: FitnessDetailRecord[]) =>
  records.map(({ student_uid, grade, class_text, items = {}, total }) => {
    const results = Object.entries(items).map(([item, { raw, score }]) => `${item} ${raw} ${score}`)
    return { student_uid, grade, class_text, results: results.sort(), total }
  })

test('a district workbook of 2,400 comes back as it was written, and goes out again', async () => {
  const page = await (await newBrowser())()
  expect(await importSample(page, 'district', '区市模板：已保存 2400 人')).toEqual([])
  expect(gist(await newestBatch(page))).toEqual(gist(primarySchool()))

  const statistics = read(await downloaded(page, '导出区市报表')).Sheets['数据统计'] ?? {}
  // With `header: 1` each row is a plain array of cells. Rows without a number in column 14, such
  // as headings, are dropped.
  const lines = utils
    .sheet_to_json<number[]>(statistics, { header: 1 })
    .filter((row) => typeof row[14] === 'number')
  const counted = lines.map((row) => [2, 4, 6, 8].reduce((sum, column) => sum + (row[column] ?? 0), 0))
  // 2 × 22 makes 44 rows, and in each of them the four counts in columns 2, 4, 6 and 8 must add up
  // to 400.
  expect(counted).toEqual(Array(2 * (5 + 8 + 9)).fill(400))
})

test('national sheets, a colleague’s own sheet and a stranger’s file', async () => {
  const page = await (await newBrowser())()
  // A sheet with nothing to do with fitness is refused by name, and the check after it shows that
  // no batch was left behind.
  await choose(page, '导入表格', xlsxOf({ 菜单: [['周一', '米饭']] }), '认不出这个文件')
  expect(await newestBatch(page)).toEqual([])

  expect(await importSample(page, 'national', '已保存 80 人')).toEqual([])
  // Two grades of 40 give the 80 people of the message; the roster below adds grade 11 and reaches
  // 120.
  const students = testedStudents([3, 7], 40)
  // Leaves totals and football results out on both sides of the comparison, so only the remaining
  // results, grade, class and id have to agree.
  const measured = (records: FitnessDetailRecord[]) =>
    gist(records).map(({ total: _, results, ...who }) => ({
      ...who,
      results: results.filter((line) => !line.startsWith('football')),
    }))
  expect(measured(await newestBatch(page))).toEqual(measured(students))
  await page.getByRole('button', { name: '国家上报自检' }).click()
  const finding = await page.getByText('须修正 民族代码').textContent()
  // The self-check lists those to correct as class and name run together, separated by spaces. The
  // same list is built here from the students without an ethnic code, in the same order.
  const without = students
    .filter(({ ethnic }) => !ethnic)
    .map((record) => `${record.class_text}${record.match?.name}`)
  expect(finding?.split('生成国家包 ')[1]?.split(' ')).toEqual(without)

  expect(await importSample(page, 'roster', '已保存 120 人')).toEqual([])
  expect(measured(await newestBatch(page))).toEqual(measured(testedStudents([3, 7, 11], 40)))

  const remarks = await importSample(page, 'handmade', '其他版式：已保存 4 人')
  // Exactly three remarks are expected, in this order, each matched by a part of its wording.
  expect(remarks).toEqual(
    ['学籍号被 Excel', '读不到姓名', '合并单元格'].map((words) => expect.stringContaining(words)),
  )
})

test('two windows save at once, rows survive voiding and a lost index, and a backup brings all back', async () => {
  const open = await newBrowser()
  const [page, other] = [await open(), await open()]
  // Rows are passed as an argument because the callback runs in the page and can't see variables
  // of the test.
  const save = (window: Page, batch_id: string, rows: FitnessDetailRecord[]) =>
    window.evaluate(([meta, list]) => FitCore.STORE.saveBatch(meta, list), [{ batch_id }, rows] as const)
  const rows = testedStudents([5], 40)
  // Both windows write at the same moment. `listed: 2` below shows that neither overwrote the
  // other's entry in the index.
  await Promise.all([save(page, 'b1', rows), save(other, 'b2', testedStudents([5, 6], 3))])
  // Voids one row and then saves the same 40 again. The voided row is kept beside the fresh one,
  // so the scan counts 41 while loading shows 40.
  await page.evaluate(() => FitCore.STORE.voidBatchRecords('b1', (row) => row.student_uid === 'G9050000'))
  await save(page, 'b1', rows)

  const seen = await page.evaluate(async (exempt) => {
    const { STORE } = FitCore
    const listed = STORE.index().batches.length
    // Takes b1 out of the index but leaves its rows. The scan must find them as an orphan, and
    // adopting puts the batch back. `listed` had to be read before this.
    await STORE.updateIndex(
      (index) => (index.batches = index.batches.filter(({ batch_id }) => batch_id !== 'b1')),
    )
    const orphans = (await STORE.orphanScan()).map(({ count }) => count)
    await STORE.adoptOrphanBatch('b1')
    await STORE.setExempt('b1', [exempt])
    // b2 holds three students each of grades 5 and 6, so three are removed.
    const { removed } = await STORE.archiveGrade6('b2')
    return { listed, orphans, visible: (await STORE.loadBatch('b1')).length, removed }
  }, EXEMPT)
  expect(seen).toEqual({ listed: 2, orphans: [41], visible: 40, removed: 3 })

  const backup = await downloaded(page, '下载备份')
  const empty = await (await newBrowser())()
  // Reading with this reviver drops every `pk` and `exported_at`, so two backups compare equal
  // when only those differ.
  const content = (file: Buffer) =>
    JSON.parse(String(file), (key, value) => (/^(pk|exported_at)$/.test(key) ? undefined : value))
  await choose(empty, '覆盖恢复', backup, '已恢复 2 个批次、1 个归档')
  // A real backup with its batches emptied and a foreign storage key added. It must be refused
  // whole: the next download still equals the first backup, and the session key was not written.
  const intruder = {
    ...content(backup),
    fitness: { batches: [] },
    localStorage: { 'pe-teacher-session': 'x' },
  }
  await choose(empty, '覆盖恢复', Buffer.from(JSON.stringify(intruder)), '不是合法的备份包')
  expect(content(await downloaded(empty, '下载备份'))).toEqual(content(backup))
  expect(await empty.evaluate(() => localStorage.getItem('pe-teacher-session'))).toBeNull()
})

test('corrections from another device count once, in any window', async () => {
  const open = await newBrowser()
  const [page, other] = [await open(), await open()]
  const rulePackage = await createBuiltinRulePackage()
  // The target joins batch and student id, so the corrections below are meant for the first
  // student of b1.
  const { binding, score, remove, reverse } = sender(rulePackage.key, 'b1|G9050000|0')
  await page.evaluate(
    async ([rows, exempt, request]) => {
      // The batch has to be stored before the correction target in it can be bound, and all of
      // this precedes the first delivery.
      await FitCore.STORE.saveBatch({ batch_id: 'b1' }, rows)
      await FitCore.STORE.setExempt('b1', [exempt])
      await FitCore.STORE.bindInboundCorrectionTarget(request)
    },
    [testedStudents([5], 3), EXEMPT, { binding, rulePackage, confirmLegacyUnknown: true }] as const,
  )
  const deliver = (sent: object, window = page) =>
    window.evaluate(async (given) => {
      // Functions can't be sent into the page, so these two are made there and added to the data
      // that was sent.
      const input = { ...given, authorizeBinding: () => true, validateReceipt: (receipt: unknown) => receipt }
      const { receipt, replayed } = await FitCore.STORE.applyInboundCorrectionOnce(input)
      return `${replayed ? 'replayed' : receipt.status} ${receipt.revision}`
    }, sent)

  // The same correction reaches two windows at once. One commits it and the other reports a
  // replay. Which one wins is open, hence the sort.
  const twice = await Promise.all([deliver(score(10, 0, 8.4)), deliver(score(10, 0, 8.4), other)])
  expect(twice.sort()).toEqual(['committed 1', 'replayed 1'])
  const scored = await newestBatch(page)
  expect(scored[0]?.items?.run_50m_s).toEqual({ raw: 8.4, score: 100, grade: '优' })
  // Built on revision 0 while the store is at 1, so it conflicts and the revision stays. Removal
  // 12 builds on 1, and reversal 13 builds on 2 and undoes 12.
  expect(await deliver(score(11, 0, 9))).toBe('conflict 1')
  expect(await deliver(remove(12, 1))).toBe('committed 2')
  expect((await newestBatch(page))[0]?.total).toEqual({ single: {} })
  expect(await deliver(reverse(13, 2, 12))).toBe('committed 3')
  // After the reversal the whole batch equals the state before the removal, totals included.
  expect(await newestBatch(page)).toEqual(scored)
  // A batch that has taken corrections can't be replaced by a plain save any more.
  await expect(page.evaluate(() => FitCore.STORE.saveBatch({ batch_id: 'b1' }, []))).rejects.toThrow(
    'FITNESS_SYNC_PROTECTED',
  )
})
