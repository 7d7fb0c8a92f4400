import type { ScoreRecord } from '../../records/records-api.ts'
import { fullRecordDate, subEventName, unitOf } from '../formats.ts'
import { type MemberMap, NO_CLASS, NO_NAME } from '../team.ts'

const HEADS = ['日期', '队员', '班级', '项目', '成绩', '单位', '记录ID']

/** What a spreadsheet would take for the beginning of a formula. */
const FORMULA_START = /^[=+\-@\t\r]/

export function ledgerCsv(records: readonly ScoreRecord[], members: MemberMap): string {
  const lines = records.map(({ id, athleteId, event, score, date }) => {
    const { name = NO_NAME, className = NO_CLASS } = members.get(athleteId) ?? {}
    return [fullRecordDate(date), name, className, subEventName(event), score, unitOf(event), id]
  })
  return [HEADS, ...lines].map((cells) => cells.map(csvCell).join(',')).join('\r\n')
}

function csvCell(value: string | number | null | undefined): string {
  if (typeof value !== 'string') return String(value ?? '')
  const text = FORMULA_START.test(value) ? `'${value}` : value
  return /[",\n\r]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text
}
