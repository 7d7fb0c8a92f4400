import { trimmed } from '../../../../../kit/plain-data.ts'
import type { StudentRow } from '../../../hub/records.ts'
import { studentKey, studentUid } from '../../../recording/class/roster.ts'

/** Why a result could end up with the wrong student. */
export type IdentityIssue =
  'missing-id' | 'missing-label' | 'duplicate-uid' | 'duplicate-id' | 'same-name-number'

/** A student of the page, under the roster's own names for what pickers sort and search by. */
export interface Pupil extends StudentRow {
  key: string
  number: string
  /** Tells the student from all others on the screen. */
  label: string
  issue: IdentityIssue | undefined
  /** The roster's row as it came. */
  row: StudentRow
}

const SHARED_ID = '同一学生身份 ID 对应多条名册记录；名单未合并，请在电脑端核对名册后刷新'

const REFUSALS: Readonly<Record<IdentityIssue, string>> = {
  'duplicate-uid': SHARED_ID,
  'duplicate-id': SHARED_ID,
  'same-name-number': '同名同号但身份 ID 不同，手机无法安全区分，请在电脑端核对名册后刷新',
  'missing-id': '名册缺少稳定身份 ID，请在电脑端核对名册',
  'missing-label': '名册缺少完整姓名，请在电脑端核对名册',
}

export function pupilsOf(rows: readonly StudentRow[], className: string): Pupil[] {
  const sharesUid = sharing(rows, (row) => trimmed(row.student_uid))
  const sharesKey = sharing(rows, studentKey)
  const readsAlike = sharing(rows, (row) => `${trimmed(row.name)}\n${trimmed(row.student_number)}`)
  const issueOf = (row: StudentRow): IdentityIssue | undefined => {
    if (!studentUid(row).trim()) return 'missing-id'
    if (!trimmed(row.name)) return 'missing-label'
    if (sharesUid(row)) return 'duplicate-uid'
    if (sharesKey(row)) return 'duplicate-id'
    return trimmed(row.student_number) && readsAlike(row) ? 'same-name-number' : undefined
  }

  return rows.map((row) => {
    const [key, name, number] = [studentKey(row), trimmed(row.name), trimmed(row.student_number)]
    const more = readsAlike(row) ? ` · ${row.className || row.classId || className} · ID ${key}` : ''
    const label = `${name}${number && `（学号${number}）`}${more}`
    const gender = row.gender ?? trimmed(row['sex'])
    return { ...row, key, name, number, gender, label, issue: issueOf(row), row }
  })
}

/** Why this student cannot be given a result. */
export function studentIdentityError(pupil: Pupil | undefined): string {
  return pupil?.issue ? REFUSALS[pupil.issue] : '学生身份待核对，请在电脑端核对名册'
}

/** What is wrong with the roster; while anything is, nothing is timed, recorded or sent. */
export function rosterIdentityText(pupils: readonly Pupil[]): string {
  const count = (...issues: IdentityIssue[]) =>
    pupils.filter(({ issue }) => issue && issues.includes(issue)).length
  const [uids, alike] = [count('duplicate-uid'), count('same-name-number')]
  const missing = count('missing-id', 'missing-label')
  return [
    uids &&
      `发现 ${uids} 条名册行使用重复学生身份 ID；名单未自动合并或隐藏。请在电脑端核对名册后刷新，修正前不能安全分组或提交。`,
    count('duplicate-id') && '发现重复学生身份 ID，名单未自动合并或隐藏；请在电脑端核对名册后刷新。',
    alike &&
      `发现 ${alike} 条同名同号但身份 ID 不同的记录，手机无法安全区分；该类记录已停止分组和提交，请在电脑端核对名册后刷新。`,
    missing && `有 ${missing} 条名单缺少可用身份信息；请在电脑端核对名册后刷新。`,
  ]
    .filter(Boolean)
    .join('')
}

/** Tells whether another row has the same mark; an empty one is nobody's. */
function sharing(rows: readonly StudentRow[], markOf: (row: StudentRow) => string) {
  const uses = new Map<string, number>()
  for (const mark of rows.map(markOf)) if (mark) uses.set(mark, (uses.get(mark) ?? 0) + 1)
  return (row: StudentRow) => (uses.get(markOf(row)) ?? 0) > 1
}
