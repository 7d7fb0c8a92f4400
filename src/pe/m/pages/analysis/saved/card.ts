/*
 * Lays out a saved report as an SVG picture of fixed width whose height grows with its content.
 * `cardLines` breaks title and scope into lines first, because their number decides where
 * everything below them stands. `text` then writes each line, escaped, at its computed height.
 */
import { fieldsOf, listOf, textOf } from '../../../../../kit/plain-data.ts'
import { escapeText } from '../../../../../kit/text/escape-text.ts'
import { isDemo, type SavedAnalysisReport, savedAt, scopeTexts } from './report.ts'

export const CARD_WIDTH = 750

const LEFT = 36
const RIGHT = CARD_WIDTH - LEFT
/**
 * The `y` of an SVG text is its baseline, so this is the baseline of the first title line, not its
 * upper edge.
 */
const TITLE_TOP = 76
const TITLE_LINE = 44
const SCOPE_LINE = 32
const BLOCK = 110
const FOOT = 90

const TYPE = {
  title: 'font-size="34" font-weight="800" fill="#17223b"',
  scope: 'font-size="24" fill="#697586"',
  fine: 'font-size="20" fill="#9aa7bd"',
  demo: 'font-size="24" font-weight="700" fill="#805313"',
  label: 'font-size="26" fill="#697586"',
  value: 'font-size="44" font-weight="700" fill="#17223b" text-anchor="end"',
}

/** The share picture as an SVG document; nothing for a report without key numbers. */
export function buildCardSvg(report: SavedAnalysisReport): string | undefined {
  const numbers = listOf(fieldsOf(report.meta)['kpis']).map(fieldsOf)
  if (numbers.length === 0) return undefined
  const title = cardLines(report.title || '成绩分析', 19)
  const scope = cardLines(scopeTexts(report).join(' · '), 27)
  // Each part starts where the one above ends. With one line each of title and scope, the time
  // stands at 76 + 44 + 32 = 152; without demo data the numbers begin at 178, and a single number
  // makes the picture 178 + 110 + 90 = 378 high. An empty scope has no lines and takes no room.
  const scopeTop = TITLE_TOP + TITLE_LINE * title.length
  const timeY = scopeTop + SCOPE_LINE * scope.length
  // The larger gap holds the demo line, which stands 36 below the time.
  const head = timeY + (isDemo(report) ? 58 : 26)
  const height = head + BLOCK * numbers.length + FOOT

  const blocks = numbers.flatMap(({ label, value }, place) => {
    const top = head + BLOCK * place
    const rule = `<line x1="${LEFT}" y1="${top + 96}" x2="${RIGHT}" y2="${top + 96}" stroke="#e8eef8" stroke-width="2"/>`
    return [
      text('label', top + 46, textOf(label)),
      text('value', top + 58, textOf(value), RIGHT),
      place < numbers.length - 1 ? rule : '',
    ]
  })
  return [
    `<svg xmlns="http://www.w3.org/2000/svg" width="${CARD_WIDTH}" height="${height}" viewBox="0 0 ${CARD_WIDTH} ${height}">`,
    `<rect width="${CARD_WIDTH}" height="${height}" fill="#ffffff"/>`,
    `<rect width="${CARD_WIDTH}" height="12" fill="#165fbd"/>`,
    ...title.map((line, place) => text('title', TITLE_TOP + TITLE_LINE * place, line)),
    ...scope.map((line, place) => text('scope', scopeTop + SCOPE_LINE * place, line)),
    text('fine', timeY, `${savedAt(report)} · 本机生成`),
    isDemo(report) ? text('demo', timeY + 36, '演示数据 · 虚构样例，不能用于学生评价') : '',
    ...blocks,
    text('fine', height - 34, '澜跃·体育老师智慧工作平台'),
    '</svg>',
  ].join('')
}

/** Lines of at most `limit` characters. A date is never split. */
function cardLines(content: string, limit: number): string[] {
  const lines: string[] = []
  let line: string[] = []
  // The date pattern comes first, so a whole date is one token. With `u` a character outside the
  // basic plane counts once, and with `s` the dot also takes line breaks.
  for (const token of content.match(/\d{4}-\d{2}-\d{2}|./gsu) ?? []) {
    const signs = token === '\n' ? [] : [...token]
    // A line break ends the line and adds no characters itself. Both limits in use exceed the ten
    // characters of a date, so a date fits on a line of its own.
    if (token === '\n' || line.length + signs.length > limit) {
      lines.push(line.join(''))
      line = []
    }
    line.push(...signs)
  }
  return line.length > 0 ? [...lines, line.join('')] : lines
}

/**
 * Only `content` is escaped. For the `value` type `x` is the right end of the text, as its style
 * anchors it there.
 */
function text(type: keyof typeof TYPE, y: number, content: string, x = LEFT): string {
  return `<text x="${x}" y="${y}" ${TYPE[type]}>${escapeText(content)}</text>`
}
