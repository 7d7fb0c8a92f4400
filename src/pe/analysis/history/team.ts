/*
 * Builds the training-team part of the history: teams and members from one stored index, results
 * and attendance from two database stores. Rows are cut to their allowed fields, while one shared
 * audit gathers what is invalid, damaged, absent or over the limit and adds its marks to the
 * result.
 */
import { createAudit, type Warn } from './completeness.ts'
import { idbRows, type MirrorPayload, recordSlot } from './mirror.ts'
import { FIELDS, LIMITS, listIn, scalarPick } from './whitelist.ts'

export function buildTeam(mirror: MirrorPayload, warn: Warn) {
  const audit = createAudit(warn, '训练队记录')
  const pick = (rows: readonly unknown[], fields: readonly string[]) =>
    rows.map((row) => scalarPick(row, fields, audit.invalid))

  const index = recordSlot(mirror, 'mingtai.pe-team.v1')
  if (index.invalid) audit.damaged('训练队索引存储损坏，无法确认完整历史')
  const teams = pick(listIn(index.value['teams'], audit.invalid), FIELDS.team)
  const members = pick(listIn(index.value['members'], audit.invalid), FIELDS.teamMember)

  const results = idbRows(mirror, 'mingtai-pe-team', 'records')
  // An index without teams or members gives no sign that details should exist, so their absence is
  // then not reported.
  const detailsLost = !results && teams.length + members.length > 0
  const marks = detailsLost ? undefined : idbRows(mirror, 'mingtai-pe-team', 'attendance')
  if (detailsLost)
    audit.notMirrored('训练队明细库不在镜像里（可能浏览器较旧未抓到 IndexedDB）——训练历史不完整')
  if (results && !marks) audit.notMirrored('训练队考勤明细不在镜像里——已有训练成绩已保留，但考勤历史不完整')

  const records = pick(audit.within(LIMITS.teamRows, results ?? []), FIELDS.teamRecord)
  // Both lists share one limit, results first: 29,000 results leave a limit of 1,000 for
  // attendance.
  const attendance = pick(audit.within(LIMITS.teamRows - records.length, marks ?? []), FIELDS.teamAttendance)
  audit.warnIfTruncated(`训练成绩/考勤超过 ${LIMITS.teamRows} 行`)
  return { teams, members, records, attendance, recordPayloads: [], attendPayloads: [], ...audit.marks }
}
