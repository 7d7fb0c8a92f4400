/*
 * Turns ledger records into CSV text, one line per record after the headings, in the order given.
 */
import { csvText } from '../../../kit/text/csv-text.ts'
import type { ScoreRecord } from '../../records/records-api.ts'
import { fullRecordDate, subEventName, unitOf } from '../formats.ts'
import { type MemberMap, NO_CLASS, NO_NAME } from '../team.ts'

const HEADS = ['日期', '队员', '班级', '项目', '成绩', '单位', '记录ID']

export function ledgerCsv(records: readonly ScoreRecord[], members: MemberMap): string {
  const lines = records.map(({ id, athleteId, event, score, date }) => {
    // An athlete who has left the member map gets both placeholders, so the record still appears
    // in the export.
    const { name = NO_NAME, className = NO_CLASS } = members.get(athleteId) ?? {}
    // The score goes out bare, with its unit in a separate column; the order must match HEADS.
    return [fullRecordDate(date), name, className, subEventName(event), score, unitOf(event), id]
  })
  return csvText([HEADS, ...lines])
}
