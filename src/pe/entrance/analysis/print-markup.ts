import { escapeText } from '../../../kit/text/escape-text.ts'

/** Finished markup. Anything that is not of this kind is escaped on its way in, so nobody can forget to. */
class Markup {
  constructor(readonly html: string) {}
}

/** Undefined leaves no trace, which is how an optional part is left out. */
export type Content = Markup | string | number | undefined | readonly Content[]

/** Inline, because a fragment is printed in pages whose style sheets we don't know. */
const STYLES = {
  h2: 'margin:0 0 8px;font-size:20px;text-align:center',
  h3: 'margin:14px 0 6px;font-size:15px',
  p: 'margin:4px 0',
  small: 'display:block;margin-top:8px;font-size:11px;color:#555',
  b: '',
  table: 'width:100%;border-collapse:collapse',
  tr: '',
  th: 'border:1px solid #888;padding:4px 6px;background:#f0f0f0',
  td: 'border:1px solid #888;padding:4px 6px;text-align:center',
}

const PAGE_STYLE = 'font-size:13px;line-height:1.6;color:#111;page-break-after:always;break-after:page'

export function element(tag: keyof typeof STYLES, ...content: Content[]): Markup {
  const style = STYLES[tag] && ` style="${STYLES[tag]}"`
  return new Markup(`<${tag}${style}>${htmlOf(content)}</${tag}>`)
}

export function row(cells: readonly Content[]): Markup {
  return element('tr', ...cells.map((cell) => element('td', cell)))
}

/** A row whose label takes all columns but the last. */
export function closingRow(label: string, columns: number, value: Content): Markup {
  const wide = new Markup(`<td colspan="${columns - 1}" style="${STYLES.td}">${htmlOf(label)}</td>`)
  return element('tr', wide, element('td', value))
}

export function table(heads: readonly string[], rows: Content): Markup {
  return element('table', element('tr', ...heads.map((head) => element('th', head))), rows)
}

/** One block after which the printer takes a new sheet. */
export function printedPage(className: string, content: Content): string {
  return `<div class="${htmlOf(className)}" style="${PAGE_STYLE}">${htmlOf(content)}</div>`
}

function htmlOf(content: Content): string {
  if (content instanceof Markup) return content.html
  return Array.isArray(content) ? content.map(htmlOf).join('') : escapeText(content)
}
