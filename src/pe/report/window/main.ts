import { saveBridge } from './host.ts'
import { createOutputs } from './outputs.ts'
import { type Action, type ReportPage, reportPage } from './report-page.ts'

/** Runs wherever a report is shown: in its window, in a frame, or from a saved file. No key: notes are not stored. */
export function startReport(fileName: string, notesKey: string): void {
  const page = reportPage(document.documentElement)
  const outputs = createOutputs(page, fileName)
  const actions: Record<Action, () => unknown> = {
    expand: () => page.setAll(true),
    collapse: () => page.setAll(false),
    print: outputs.printDocument,
    'save-pdf': outputs.savePdfDocument,
    save: outputs.saveDocument,
  }

  document.addEventListener('click', (event) => {
    if (!(event.target instanceof Element)) return
    const link = event.target.closest('nav a')
    if (link) {
      // A written page has the address of the page that wrote it, and the link would lead there.
      event.preventDefault()
      document.getElementById(link.getAttribute('href')?.slice(1) ?? '')?.scrollIntoView()
    }
    const button = event.target.closest('button')
    const section = button?.closest('.report-section')
    if (section) page.fold(section, button?.getAttribute('aria-expanded') !== 'true')
    else actions[button?.getAttribute('data-action') as Action]?.()
  })

  if (notesKey && !page.notes.hasAttribute('data-pe-saved')) restoreNotes(page, notesKey)
  page.syncPrintNotes()
  page.notes.addEventListener('input', () => {
    outputs.notesEdited()
    page.say(storeNotes(page, notesKey))
  })

  const makesPdf = saveBridge().savePdf !== undefined
  page.button('save-pdf').hidden = !makesPdf
  page.button('print').textContent = makesPdf ? '打印' : '打印 / 存 PDF'
}

function restoreNotes({ notes }: ReportPage, key: string): void {
  try {
    notes.value = localStorage.getItem(key) ?? notes.value
  } catch {
    // The first edit will say that there is no storage.
  }
}

/** Gives what to tell the teacher. */
function storeNotes({ notes }: ReportPage, key: string): string {
  if (!key) return '请保存 HTML，当前报告没有可用的本地保存编号'
  try {
    localStorage.setItem(key, notes.value)
    return '补充说明已保存在当前浏览器'
  } catch {
    return '浏览器未允许本地保存，请使用保存 HTML'
  }
}
