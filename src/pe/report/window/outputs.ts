/*
 * Carries out the report's print, HTML and PDF commands and puts their progress and outcome in the
 * status line. Work that has to wait runs through `alone`, which takes the notes once at the
 * start; later typing shows up by comparing them with the live field. A framed report hands
 * printing and HTML saving to its host; elsewhere an HTML save tries the native bridge, then the
 * file picker, then a download. `saving` keeps these runs from overlapping, and `pdfSaving`
 * freezes the printed notes.
 */
import { startDownload } from '../../../kit/download.ts'
import { askHost, isFramed, saveBridge } from './host.ts'
import { type Action, type ReportPage, savedCopy } from './report-page.ts'
import { bridgeWords, CANCELLED, FAILED, hostWords, savedWords } from './words.ts'

interface SaveDialog {
  showSaveFilePicker?(options: object): Promise<FileSystemFileHandle>
}

const FONT_WAIT_MS = 15_000

/** Printing and saving, one at a time, by whatever the report's host offers. */
export function createOutputs(page: ReportPage, fileName: string) {
  let saving = false
  let pdfSaving = false

  /** `work` gets the notes of this moment, and gives the status line's last word. */
  async function alone(actions: Action[], begun: string, work: (notes: string) => Promise<string>) {
    // Only the listed buttons are disabled. The `saving` flag also turns away a command whose
    // button stays enabled, such as save-pdf during an HTML save.
    const setBusy = (busy: boolean) => {
      saving = busy
      for (const action of actions) page.button(action).disabled = busy
    }
    setBusy(true)
    page.say(begun)
    try {
      page.say(await work(page.notes.value))
    } finally {
      setBusy(false)
    }
  }

  const edited = (notes: string) => page.notes.value !== notes

  async function throughHost(output: 'print' | 'save', notes: string): Promise<string> {
    const result = await askHost(output === 'print' ? 'pe-report-print' : 'pe-report-save-html', notes)
    if (result.status === 'browser-print') print()
    return hostWords(result, output, edited(notes))
  }

  async function saveHtml(notes: string): Promise<string> {
    if (isFramed()) return throughHost('save', notes)
    // Copied before the picker opens, so sections folded while it is open do not change the file.
    const html = savedCopy(notes)
    const bridge = saveBridge()
    if (bridge.save) return bridgeWords((await bridge.save(html, fileName)) ?? {}, 'HTML', edited(notes))
    const chosen = await (window as SaveDialog).showSaveFilePicker?.({
      suggestedName: fileName,
      types: [{ description: 'HTML 报告', accept: { 'text/html': ['.html'] } }],
    })
    // Reached without a choice only where there is no picker. Dismissing one rejects with
    // AbortError, which `saveDocument` turns into CANCELLED, so no download starts.
    if (!chosen) {
      startDownload(new Blob([html], { type: 'text/html;charset=utf-8' }), fileName, 1000)
      return '浏览器已开始下载 HTML 报告'
    }
    const file = await chosen.createWritable()
    await file.write(html)
    await file.close()
    return savedWords('HTML', edited(notes))
  }

  async function savePdf(notes: string): Promise<string> {
    if (!(await waitForPdfFonts())) return '字体准备未完成，报告内容仍在，请稍后再次保存 PDF'
    page.say('正在生成并保存 PDF 报告…')
    return bridgeWords((await saveBridge().savePdf?.(fileName)) ?? {}, 'PDF', edited(notes))
  }

  function readyForPaper(): void {
    page.setAll(true)
    page.syncPrintNotes()
  }

  return {
    /** While a PDF is made, the notes on paper stay those of the tap. */
    notesEdited() {
      if (!pdfSaving) page.syncPrintNotes()
    },
    async printDocument() {
      if (saving) return
      readyForPaper()
      if (!isFramed()) return print()
      await alone(['print', 'save'], '正在打开系统打印面板…', (notes) => throughHost('print', notes))
    },
    async saveDocument() {
      if (saving) return
      await alone(['print', 'save'], '正在保存 HTML 报告…', (notes) =>
        saveHtml(notes).catch((failure) => (failure?.name === 'AbortError' ? CANCELLED : FAILED.HTML)),
      )
    },
    async savePdfDocument() {
      if (saving || !saveBridge().savePdf) return
      readyForPaper()
      // Set before the font wait, since the bridge gets only a file name and no notes.
      pdfSaving = true
      await alone(['print', 'save', 'save-pdf'], '正在准备 PDF 报告…', (notes) =>
        savePdf(notes).catch(() => FAILED.PDF),
      )
      // Reached after a failed save too, because the error is caught above; the sync then brings
      // in the edits held back.
      pdfSaving = false
      page.syncPrintNotes()
    },
  }
}

function waitForPdfFonts(): Promise<boolean> {
  // Without `document.fonts` the first promise gives true at once; otherwise the timer gives false
  // after 15 seconds.
  return Promise.race([
    Promise.resolve(document.fonts?.ready).then(() => true),
    new Promise<boolean>((resolve) => setTimeout(resolve, FONT_WAIT_MS, false)),
  ])
}
