/*
 * Sums up attendance and points of the selected class from the per-student rows in the
 * configuration, and picks out students with many absences or late arrivals. Without those rows, a
 * selected class or students in it, there is no summary at all.
 */
import { type Fields, fieldsOf } from '../../../../../kit/plain-data.ts'
import type { HubConfig } from '../../../hub/records.ts'
import type { HomeClassEntry } from '../context.ts'

const SHOWN_FLAGS = 3

export interface ClassSummary {
  title: string
  text: string
  /** Who has been missing or late too often; empty when nobody has. */
  watch: string
}

/** How a class came to its lessons of the last 60 days; nothing where the computer does not tell. */
export function classSummary(
  config: HubConfig,
  selected: HomeClassEntry | undefined,
): ClassSummary | undefined {
  const summaries = config['studentSummary'] as Readonly<Record<string, Fields>> | null | undefined
  if (!summaries || !selected?.students.length) return undefined
  const members = selected.students.flatMap(({ student_uid, id, name }) => {
    // Rows are looked up by student_uid, or by id where that is empty. A student without a row is
    // left out of the sums.
    const row = summaries[student_uid || String(id)]
    return row ? [{ name, points: numberOf(row['points']), ...attendance(row['att']) }] : []
  })
  const sum = (count: (member: (typeof members)[number]) => number) =>
    members.reduce((total, member) => total + count(member), 0)
  const total = sum(({ ok, late, leave, absent }) => ok + late + leave + absent)
  // Late counts as present: 17 ok, 1 late, 1 leave and 1 absent give 18 of 20, so 90%. With
  // nothing recorded a dash avoids dividing by zero.
  const rate = total > 0 ? `${Math.round((sum(({ ok, late }) => ok + late) * 100) / total)}%` : '—'
  const flags = members.flatMap(({ name, absent, late }) => {
    // Absence goes first, so a student with 2 absences and 3 late arrivals is named once, for the
    // absences.
    if (absent >= 2) return [`${name} 缺勤 ${absent} 次`]
    return late >= 3 ? [`${name} 迟到 ${late} 次`] : []
  })
  const more = flags.length > SHOWN_FLAGS ? ` 等 ${flags.length} 人` : ''
  return {
    title: `${selected.name} · 近 60 天`,
    text: `出勤率 ${rate} · 请假见习 ${sum(({ leave }) => leave)} 人次 · 积分 ${sum(({ points }) => points)}`,
    watch: flags.length > 0 ? `需要关注：${flags.slice(0, SHOWN_FLAGS).join('；')}${more}` : '',
  }
}

function attendance(counts: unknown) {
  const { ok, late, leave, absent } = fieldsOf(counts)
  return {
    ok: numberOf(ok),
    late: numberOf(late),
    leave: numberOf(leave),
    absent: numberOf(absent),
  }
}

/**
 * Missing or non-numeric values become 0 and cannot turn a sum into NaN.
 */
const numberOf = (value: unknown) => Number(value) || 0
