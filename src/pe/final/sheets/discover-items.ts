import { entryOf, fieldsOf, listOf } from '../../../kit/plain-data.ts'
import { numberOf } from '../scoring/values.ts'
import { normName } from './name-key.ts'
import { REMARK_HEADERS } from './remark-headers.ts'

export interface Discovery {
  items: { name: string; maxScore: null; weight: null }[]
  /** By item name, the header of its score column. */
  scoreCols: Record<string, string>
  rawCols: Record<string, string>
  /** The headers without a suffix such as 成绩 or 得分. */
  solo: string[]
  /** Which columns were not taken, and why. */
  skipped: string[]
}

/** What was decided about one name: the columns of a new item, or why it is none. */
type Finding =
  { name: string; scoreCol: string; rawCol?: string | undefined } | { name: string; reason: string }

const IDENTITY = /^(班级|班别|学号|学生学号|学籍号|编号|姓名|学生姓名|名字|性别|年级)$|满分|总分/
const SUFFIXED = /^(.+)(成绩|分数|得分|等第|等级|评价)$/
const TIMED = /米|游泳|分钟|耐力/
const NEEDS_TABLE = '计时原值列没有评分对照表，不能直接当分数'

/** The items of a teacher's own score sheet, told from its headers and a few of its rows. */
export function discoverItems(headers: unknown, sampleRows?: unknown): Discovery {
  const { groups, solo } = sortHeaders(listOf(headers).map((header) => String(header ?? '')))
  const findings = [...groups].map(([name, columns]) => judgeGroup(name, columns))
  for (const header of solo) {
    const name = normName(header)
    const known = findings.some((finding) => finding.name === name && 'scoreCol' in finding)
    if (!known && !REMARK_HEADERS.includes(name)) findings.push(judgeSolo(name, header, listOf(sampleRows)))
  }
  const taken = findings.filter((finding) => 'scoreCol' in finding)
  return {
    items: taken.map(({ name }) => ({ name, maxScore: null, weight: null })),
    scoreCols: Object.fromEntries(taken.map(({ name, scoreCol }) => [name, scoreCol])),
    rawCols: Object.fromEntries(taken.flatMap(({ name, rawCol }) => (rawCol ? [[name, rawCol]] : []))),
    solo,
    skipped: findings
      .filter((finding) => 'reason' in finding)
      .map(({ name, reason }) => `${name}（${reason}）`),
  }
}

function sortHeaders(headers: readonly string[]) {
  const groups = new Map<string, Map<string, string>>()
  const solo: string[] = []
  for (const header of headers) {
    const key = normName(header)
    if (!key || IDENTITY.test(key)) continue
    const [, name, suffix] = SUFFIXED.exec(key) ?? []
    if (name && suffix) {
      const columns = groups.get(name) ?? new Map<string, string>()
      groups.set(name, columns.set(suffix, columns.get(suffix) ?? header))
    } else {
      solo.push(header)
    }
  }
  return { groups, solo }
}

function judgeGroup(name: string, columns: ReadonlyMap<string, string>): Finding {
  const scoreCol = columns.get('分数') ?? columns.get('得分')
  const rawCol = columns.get('成绩')
  if (scoreCol) return { name, scoreCol, rawCol }
  if (!rawCol) return { name, reason: '仅等级列，无分数/成绩' }
  return TIMED.test(name) ? { name, reason: NEEDS_TABLE } : { name, scoreCol: rawCol, rawCol }
}

function judgeSolo(name: string, header: string, sampleRows: readonly unknown[]): Finding {
  if (TIMED.test(name)) return { name, reason: NEEDS_TABLE }
  const numeric = sampleRows.some((row) => numberOf(entryOf(fieldsOf(row), header)) !== null)
  return numeric ? { name, scoreCol: header } : { name, reason: '无数值样例，未自动识别为项目' }
}
