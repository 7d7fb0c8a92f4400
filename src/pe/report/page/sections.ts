/*
 * Lays out the body of the report: the table of contents and the sections it links to. Every given
 * section is first read into an anchor, a number, a title and its content, all ready for markup,
 * and both the links and the sections are made from that one result, so they cannot disagree. The
 * kind of a section decides whether its content becomes a table, cards, a chart or paragraphs.
 */
import { type Fields, fieldsOf, listOf, textOf } from '../../../kit/plain-data.ts'
import { twoDigits } from '../../../kit/text/two-digits.ts'
import { chartOf } from './charts.ts'
import { cards, readFigures, shown } from './figures.ts'

/**
 * The strings are finished markup: the title is escaped in `readSection` and must not be escaped
 * again.
 */
interface Section {
  anchor: string
  number: string
  title: string
  content: string
}

const EMPTY_REPORT =
  '<div class="empty"><strong>当前还没有可展示的数据</strong><p>请返回原模块补充或导入数据，再重新打开 HTML 报告。</p></div>'

/** The table of contents and, beside it, the sections. */
export function columnsOf(given: unknown): string {
  const sections = Array.from(listOf(given), (section, place) => readSection(fieldsOf(section), place + 1))
  const links = sections.map(
    ({ anchor, number, title }) => `<a href="#${anchor}"><b>${number}</b>${title}</a>`,
  )
  const contents =
    links.length > 0 ? `<nav aria-label="报告目录"><h2>报告目录</h2>${links.join('')}</nav>` : ''
  // Without sections the join gives an empty string, and the hint to import data takes its place.
  return `<div class="columns"><aside>${contents}</aside><div>${sections.map(sectionHtml).join('\n') || EMPTY_REPORT}</div></div>`
}

function readSection(section: Fields, position: number): Section {
  // Only ASCII letters, digits, `_` and `-` remain, so the anchor fits into attributes and links
  // without escaping. An id written wholly in Chinese is left empty, and the third section then
  // becomes `section-3`. Ids have to differ within a report, since nothing here tells equal ones
  // apart.
  const id = textOf(section['id'])
    .replace(/[^\w-]/g, '')
    .slice(0, 48)
  return {
    anchor: id || `section-${position}`,
    number: twoDigits(position),
    title: shown(section['title']) || '未命名部分',
    content: contentOf(section) || '<p class="muted">本部分暂时没有可展示的数据。</p>',
  }
}

function sectionHtml({ anchor, number, title, content }: Section): string {
  return `<section class="report-section" id="${anchor}">
<h2><button type="button" class="section-head" aria-expanded="true" aria-controls="${anchor}-body"><b>${number}</b><span>${title}</span><small>收起</small></button></h2>
<div class="section-body" id="${anchor}-body">${content}</div>
</section>`
}

function contentOf(section: Fields): string {
  switch (section['kind']) {
    case 'table':
      return table(section)
    case 'status':
    case 'kpi':
      return cards(readFigures(section['items']))
    // These three kinds share one function, which looks at the section's `type` for the form of
    // the chart.
    case 'chart':
    case 'bar':
    case 'svg':
      return chartOf(section)
    default:
      return prose(section)
  }
}

function table({ columns, rows }: Fields): string {
  const lines = listOf(rows).map((row) => listOf(row))
  const named = listOf(columns)
  // Without column names the first row sets the width: three cells give 第 1 列 to 第 3 列.
  const headers = named.length > 0 ? named : listOf(lines[0]).map((_, place) => `第 ${place + 1} 列`)
  const head = headers.map((header) => `<th scope="col">${shown(header)}</th>`).join('')
  const body = lines.map((cells) => `<tr>${cells.map(cellHtml).join('')}</tr>`)
  return `<div class="table-box" tabindex="0"><table><thead><tr>${head}</tr></thead><tbody>${body.join('')}</tbody></table></div>`
}

/** On paper one long cell would squeeze the short ones of every row into two lines. */
function cellHtml(cell: unknown): string {
  // The length is taken before escaping, which would make a text such as `A&B` longer than it
  // looks.
  return `<td${textOf(cell).length > 6 ? ' class="long"' : ''}>${shown(cell)}</td>`
}

function prose({ paragraphs, text }: Fields): string {
  const given = listOf(paragraphs)
  // `text` counts only when there are no paragraphs. With neither, the result is empty and
  // `readSection` puts in its no-data line.
  const all = given.length === 0 && textOf(text) ? [text] : given
  return all.map((paragraph) => `<p>${shown(paragraph)}</p>`).join('')
}
