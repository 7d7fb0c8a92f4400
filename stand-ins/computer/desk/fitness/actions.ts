/*
 * Carries out what is pressed on the fitness page, each action ending in a report of a title and
 * optional lines. Imports go through the workbook reader into the core's store; checks and exports
 * load a saved batch from there again. An expected dead end, such as an unknown format, is a
 * normal report, while a failure rejects the promise and is left to the caller to put into words.
 */
import { startDownload } from '../../../../src/kit/download.ts'
import type { FitnessBatchMeta } from '../../../../src/pe/fitness/store/batch-index.ts'
import { type Core, districtWorkbook } from '../../school/fitness/workbooks.ts'
import { readWorkbook } from './read-workbook.ts'

/** What came of something that was pressed. */
export interface Report {
  title: string
  lines?: string[]
}

const FORMATS = { guojia: '国家上报表', quishi: '区市模板', generic: '其他版式' }
const LEVELS = { red: '须修正', yellow: '请留意', green: '通过' }

export async function importFile(core: Core, file: File): Promise<Report> {
  const { format, records, exempt, errors, warnings } = readWorkbook(
    core,
    new Uint8Array(await file.arrayBuffer()),
  )
  // Both early returns come before anything is stored, so an unreadable or empty file leaves no
  // batch behind. The second still passes on the remarks, which may tell why no student was found.
  if (format === 'unknown') return { title: '认不出这个文件，没有保存' }
  const lines = [...errors.map((text) => `错误 ${text}`), ...warnings.map((text) => `提醒 ${text}`)]
  if (records.length === 0) return { title: '文件里没有学生，没有保存', lines }
  // Each import gets a fresh id, so importing the same file twice gives two batches rather than
  // replacing the first.
  const batch_id = `batch-${crypto.randomUUID()}`
  const meta = { batch_id, round: file.name, n: records.length, created_at: new Date().toISOString() }
  await core.STORE.saveBatch(meta, records)
  // The exemptions are filed under the same id as the batch, where the later check looks them up.
  if (exempt.length > 0) await core.STORE.setExempt(batch_id, exempt)
  return { title: `${FORMATS[format]}：已保存 ${records.length} 人`, lines }
}

export async function checkNational(core: Core, batch: FitnessBatchMeta): Promise<Report> {
  return { title: '国家上报自检', lines: (await check(core, batch, 'guojia')).lines }
}

export async function exportDistrict(core: Core, batch: FitnessBatchMeta): Promise<Report> {
  const { records, lines, passed } = await check(core, batch, 'quishi')
  // Only a red finding stops the export; yellow ones are still listed in the report of a finished
  // export.
  if (!passed) return { title: '自检没有通过，没有导出', lines }
  download('区市报表.xlsx', districtWorkbook(core, records))
  return { title: '已导出区市报表', lines }
}

export async function backUp(core: Core): Promise<Report> {
  const backup = await core.STORE.exportAll()
  download('体育备份.json', JSON.stringify(backup))
  return { title: `已备份 ${backup.fitness.batches.length} 个批次` }
}

export async function restore(core: Core, file: File, mode: 'merge' | 'replace'): Promise<Report> {
  const { restored, archives, skipped } = await core.STORE.restoreAll(JSON.parse(await file.text()), mode)
  // Skipped records are mentioned only when there are any; the restore counts as done either way.
  const lines = skipped > 0 ? [`其他模块有 ${skipped} 条记录在这里无处存放`] : []
  return { title: `已恢复 ${restored} 个批次、${archives} 个归档`, lines }
}

/**
 * Loads the batch and checks it for the given target. The records are returned too, so that an
 * export uses exactly those that were checked. With no findings at all the batch passes.
 */
async function check(core: Core, { batch_id }: FitnessBatchMeta, target: string) {
  const records = await core.STORE.loadBatch(batch_id)
  const checks = core.checkReportPackage(records, core.STORE.getExempt(batch_id), target)
  const lines = checks.map(({ level, name, msg, _people = [] }) =>
    [`${LEVELS[level]} ${name}：${msg}`, ..._people.map((person) => person.cls + person.name)].join(' '),
  )
  return { records, lines, passed: checks.every(({ level }) => level !== 'red') }
}

function download(name: string, content: BlobPart): void {
  startDownload(new Blob([content]), name, 60_000)
}
