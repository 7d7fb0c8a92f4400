/*
 * Shows the saved batches and the report of the last action. Every button and file choice starts
 * an action and hands its promise to `show`, which displays the outcome and then reads the list of
 * batches again. The store is opened once after the first render, through the same function, so
 * the list fills as soon as it is open.
 */
import * as XLSX from '@e965/xlsx'
import { render } from 'preact'
import { useEffect, useState } from 'preact/hooks'
import type { FitnessBatchMeta } from '../../../../src/pe/fitness/store/batch-index.ts'
import type { Core } from '../../school/fitness/workbooks.ts'
import { backUp, checkNational, exportDistrict, importFile, type Report, restore } from './actions.ts'

/**
 * A global that this module does not import: it has to exist before the script runs, as the last
 * lines use it at once.
 */
declare const FitCore: Core

/**
 * The keys become the file names of the links, so each must match a sample that the server knows:
 * `district` leads to `district.xlsx` next to this page.
 */
const SAMPLES = { district: '区市模板', national: '国家上报表', roster: '登记表', handmade: '自制表格' }

function FitnessDesk() {
  const [batches, setBatches] = useState<FitnessBatchMeta[]>([])
  const [report, setReport] = useState<Report>()
  // The work has already begun when it is passed in. A failure becomes a report, so the list is
  // read again in either case, also when an action stopped halfway. Work that yields undefined
  // just clears the notice of processing.
  const show = async (work: Promise<Report | undefined>) => {
    setReport({ title: '正在处理…' })
    setReport(await work.catch((error: Error) => ({ title: `没有完成：${error.message}` })))
    setBatches(FitCore.STORE.index().batches)
  }
  // The empty list of dependencies makes this run once; its undefined result leaves no report on
  // the page.
  useEffect(() => void show(FitCore.STORE.open().then(() => undefined)), [])

  return (
    <>
      <header>
        <h1>体测成绩</h1>
        <p>这是老师电脑的替身：导入学校的表格，自检、导出和备份。成绩保存在这个浏览器里。</p>
      </header>
      <div class="columns">
        <main>
          <section>
            <h2>批次</h2>
            {batches.length === 0 && <p class="empty">还没有批次</p>}
            {batches.map((batch) => (
              <p key={batch.batch_id} class="check">
                {batch.round} · {batch.n} 人
                <button type="button" onClick={() => show(checkNational(FitCore, batch))}>
                  国家上报自检
                </button>
                <button type="button" onClick={() => show(exportDistrict(FitCore, batch))}>
                  导出区市报表
                </button>
              </p>
            ))}
          </section>
          <section role="status">
            {report && <h2>{report.title}</h2>}
            <ul>
              {report?.lines?.map((line) => (
                <li key={line}>{line}</li>
              ))}
            </ul>
          </section>
        </main>
        <aside>
          <fieldset>
            <legend>导入</legend>
            <FileChoice label="导入表格" chosen={(file) => show(importFile(FitCore, file))} />
            <p class="fine buttons">
              虚构学生的示例：
              {Object.entries(SAMPLES).map(([name, label]) => (
                <a key={name} href={`${name}.xlsx`} download>
                  {label}
                </a>
              ))}
            </p>
          </fieldset>
          <fieldset>
            <legend>备份</legend>
            <button type="button" onClick={() => show(backUp(FitCore))}>
              下载备份
            </button>
            <FileChoice label="合并恢复" chosen={(file) => show(restore(FitCore, file, 'merge'))} />
            <FileChoice label="覆盖恢复" chosen={(file) => show(restore(FitCore, file, 'replace'))} />
          </fieldset>
        </aside>
      </div>
    </>
  )
}

function FileChoice({ label, chosen }: { label: string; chosen(file: File): void }) {
  const take = (input: HTMLInputElement) => {
    const file = input.files?.[0]
    if (file) chosen(file)
    // Emptied after each choice, because browsers fire no change event when the same file is
    // picked again, for instance after it was corrected. The file was taken out before, so it
    // stays usable.
    input.value = ''
  }
  return (
    <label class="check">
      {label}
      <input type="file" onChange={(event) => take(event.currentTarget)} />
    </label>
  )
}

// The core is given the spreadsheet library before the page appears, so no import or export can
// start without it.
FitCore.setXLSX(XLSX)
render(<FitnessDesk />, document.body)
