/*
 * Builds the growth ranking as a complete HTML document in a string, with its style inlined.
 * growthReport sets the heading and the table around the rows, cellsOf turns a row into texts, and
 * tableRow wraps these in tags. The rows keep the order in which they are passed.
 */
import { escapeText } from '../../../kit/text/escape-text.ts'
import { NO_VALUE, scoreWithUnit } from '../formats.ts'
import type { GrowthRow } from './rows.ts'

export interface ReportHead {
  teamName: string
  subEventLabel: string
  schoolName: string
  today: string
}

/**
 * These must stay in the order in which cellsOf returns its values, as nothing else ties a heading
 * to its column.
 */
const HEADS = ['队员', '班级', '初测', '最近', '最好', '进步率']

const STYLE = `
body { margin: 32px; font-family: system-ui, sans-serif; color: #0b1a33 }
table { width: 100%; margin-top: 16px; border-collapse: collapse }
th, td { padding: 8px 12px; border: 1px solid #c3cee4; text-align: left }
th { background: #eef2fb; print-color-adjust: exact }
tr { break-inside: avoid }
`

/** The whole ranking as one page that needs nothing else to be printed. */
export function growthReport(
  { teamName, subEventLabel, schoolName, today }: ReportHead,
  rows: readonly GrowthRow[],
): string {
  // Names come from data, so the heading and the line below it are escaped as whole strings. An
  // empty school name is dropped before joining, which avoids a stray separator.
  return `<!doctype html>
<html lang="zh-CN">
<head><meta charset="UTF-8"><title>成长报告</title><style>${STYLE}</style></head>
<body>
<h1>${escapeText(`${teamName} · ${subEventLabel} 成长报告`)}</h1>
<small>${escapeText([schoolName, today, '数据来自统一训练服务'].filter(Boolean).join(' · '))}</small>
<table>
<thead>${tableRow('th', HEADS)}</thead>
<tbody>
${rows.map((row) => tableRow('td', cellsOf(row))).join('\n')}
</tbody>
</table>
</body>
</html>
`
}

/**
 * The three scores share the row's event for their unit. The rate has one decimal and no plus
 * sign, so 3.14 becomes 3.1%; null becomes NO_VALUE.
 */
function cellsOf({ name, className, event, first, last, best, improvementPct }: GrowthRow): string[] {
  const scores = [first, last, best].map((score) => scoreWithUnit(score, event))
  return [name, className, ...scores, improvementPct === null ? NO_VALUE : `${improvementPct.toFixed(1)}%`]
}

/**
 * Escapes each cell here, so callers must pass plain text; text escaped beforehand would show its
 * entities.
 */
function tableRow(tag: 'th' | 'td', cells: readonly string[]): string {
  return `<tr>${cells.map((cell) => `<${tag}>${escapeText(cell)}</${tag}>`).join('')}</tr>`
}
