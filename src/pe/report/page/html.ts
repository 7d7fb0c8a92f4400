/*
 * Builds the complete report page as one HTML string, with style and window script inlined. Both
 * exported functions end in `pageOf` and differ only in whether notes are passed. It reads the
 * snapshot as loose fields, puts defaults in place of missing texts and joins the parts in reading
 * order. Snapshot text is escaped on its way into markup and goes through `literal` on its way
 * into the script; anything added to the page has to keep to that.
 */
import { fieldsOf, listOf, textOf } from '../../../kit/plain-data.ts'
import { escapeText } from '../../../kit/text/escape-text.ts'
import type { ReportSnapshot } from '../snapshot.ts'
import windowScript from '../window/main.ts?built-text'
import { cards, readFigures, shown } from './figures.ts'
import { DEFAULT_TITLE, safeFileName } from './file-name.ts'
import style from './report.css?built-text'
import { columnsOf } from './sections.ts'

/** The report as one page that needs no other file. */
export function buildHtml(snapshot?: ReportSnapshot | null): string {
  return pageOf(snapshot)
}

/** The page as a saved copy that holds the teacher's notes: what the host of a framed report hands out. */
export function savedCopyHtml(snapshot: ReportSnapshot, notes: string): string {
  return pageOf(snapshot, notes)
}

function pageOf(snapshot: unknown, savedNotes?: string): string {
  const {
    module,
    title,
    subtitle,
    generatedAt,
    toolbarNote,
    kpis,
    warnings,
    sections,
    privacy,
    notesStorageKey,
  } = fieldsOf(snapshot)
  // Kept unescaped, because it goes into markup, the file name and the notes key, and each of
  // these needs its own treatment.
  const name = textOf(title) || DEFAULT_TITLE
  // Null and absent differ: null gives an empty key, while an absent one gives a key made from the
  // title, so reports with the same title then share it.
  const notesKey = notesStorageKey === null ? '' : `pe-report-notes:${textOf(notesStorageKey) || name}`
  // `h23` counts hours from 0 to 23, so midnight reads 00 and not 24.
  const time = shown(generatedAt) || new Date().toLocaleString('zh-CN', { hourCycle: 'h23' })
  // The window script has to stand before the call to `startReport`, which uses `built`, and both
  // come after the elements of the page.
  return `<!doctype html>
<html lang="zh-CN">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${escapeText(name)}</title>
<style>${style}</style>
</head>
<body>
${toolbar(shown(toolbarNote) || '完整单模块报告')}
<main>
<header>
<p class="meta"><span>${shown(module) || '体育工作台'}</span><span>生成时间：${time}</span></p>
<h1>${escapeText(name)}</h1>
<p>${shown(subtitle) || '单模块交互 HTML 报告'}</p>
</header>
${keyFigures(kpis)}
${reminders(warnings)}
${columnsOf(sections)}
${notesBlock(savedNotes)}
<footer>${shown(privacy) || '报告数据来自当前模块，默认只在本机打开和保存。'}</footer>
</main>
<script>${windowScript}built.startReport(${literal(safeFileName(name))}, ${literal(notesKey)})</script>
</body>
</html>`
}

/**
 * The note arrives already escaped and is inserted as it is.
 */
function toolbar(note: string): string {
  return `<div class="toolbar" role="toolbar" aria-label="报告工具">
<button type="button" data-action="expand">全部展开</button>
<button type="button" data-action="collapse">全部折叠</button>
<button type="button" data-action="print">打印 / 存 PDF</button>
<button type="button" data-action="save-pdf" title="选择保存位置，保存完整 PDF 报告" hidden>保存 PDF</button>
<button type="button" data-action="save" class="primary" title="选择保存位置">保存 HTML</button>
<span>${note}</span>
</div>`
}

function keyFigures(kpis: unknown): string {
  // Without figures the whole section goes, so no empty labelled region is left on the page.
  const figures = readFigures(kpis)
  return figures.length > 0 ? `<section aria-label="关键指标">${cards(figures)}</section>` : ''
}

function reminders(warnings: unknown): string {
  const entries = listOf(warnings).map((warning) => `<li>${shown(warning)}</li>`)
  if (entries.length === 0) return ''
  return `<section class="reminders" aria-label="数据提醒"><h2>数据提醒</h2><ul>${entries.join('')}</ul></section>`
}

/** The parser drops a line break right after `<textarea>`; ours goes, so that one in the notes stays. */
function notesBlock(savedNotes: string | undefined): string {
  const notes = escapeText(savedNotes)
  // Only undefined means a page without saved notes. An empty string is a saved copy whose notes
  // are blank, and it still gets the mark.
  const mark = savedNotes === undefined ? '' : ' data-pe-saved="1"'
  return `<section class="notes">
<label for="teacherNotes">教师补充说明</label>
<textarea id="teacherNotes" rows="5" placeholder="可补充课堂观察、数据口径或后续安排。内容会随 HTML 与 PDF 一起保存。"${mark}>
${notes}</textarea>
<div id="teacherNotesPrint">${notes}</div>
<p class="save-state" role="status" aria-live="polite"></p>
</section>`
}

/**
 * A title containing `</script>` would end the script element early. Written as an escape, the `<`
 * is invisible to the HTML parser, and the script still reads it as `<`.
 */
const literal = (text: string) => JSON.stringify(text).replaceAll('<', '\\u003c')
