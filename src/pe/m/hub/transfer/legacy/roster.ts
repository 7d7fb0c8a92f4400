import type { LocalRosterEntry } from '../../records.ts'
import { isShortText } from '../content.ts'

const MEMBERS = ['uid', 'name', 'className', 'number', 'gender', 'grade']
const MOST_STUDENTS = 2000
const MOST_IN_CLASS = 200

/** One class however its name is written: 初一(3)班 and 初一 3. */
export function classKey(className: unknown): string {
  return String(className ?? '')
    .replace(/[\s()（）]/g, '')
    .replaceAll('年级', '')
    .replace(/班$/, '')
}

/** Whether the roster from before accounts existed can be taken over as it is. */
export function isSoundRoster(rows: unknown): rows is LocalRosterEntry[] {
  if (!Array.isArray(rows) || rows.length === 0 || rows.length > MOST_STUDENTS) return false
  if (!rows.every(isSoundRow)) return false
  const classes = new Map<string, number>()
  for (const { className } of rows) {
    const key = classKey(className)
    classes.set(key, (classes.get(key) ?? 0) + 1)
  }
  return [...classes.values()].every((students) => students <= MOST_IN_CLASS) && !repeatsStudent(rows)
}

/** Whether a uid, or a name or number within a class, stands for two students. */
export function repeatsStudent(rows: readonly LocalRosterEntry[]): boolean {
  const seen = new Set<string>()
  return rows.some(({ uid, name, className, number }) => {
    const inClass = classKey(className)
    const plainNumber = String(number ?? '').trim()
    const marks = [
      ['uid', uid],
      ['name', inClass, String(name).trim()],
      ...(plainNumber ? [['number', inClass, plainNumber]] : []),
    ].map((mark) => JSON.stringify(mark))
    if (marks.some((mark) => seen.has(mark))) return true
    for (const mark of marks) seen.add(mark)
    return false
  })
}

/** Whether an interrupted claim has already put these rows into the account's roster. */
export function isCopied(rows: unknown, current: readonly LocalRosterEntry[]): rows is LocalRosterEntry[] {
  if (!Array.isArray(rows)) return false
  const texts = current.map((row) => JSON.stringify(row))
  const rest = [...current]
  for (const row of rows) {
    const at = texts.indexOf(JSON.stringify(row))
    if (at < 0) return false
    texts.splice(at, 1)
    rest.splice(at, 1)
  }
  return !repeatsStudent([...rest, ...rows])
}

function isSoundRow(row: unknown): boolean {
  if (typeof row !== 'object' || row === null || Array.isArray(row)) return false
  const { uid, name, className, number, gender, grade } = row as Record<string, unknown>
  const free = (value: unknown, longest: number) =>
    value === undefined || value === null || (typeof value === 'string' && value.length <= longest)
  return (
    Object.keys(row).every((member) => MEMBERS.includes(member)) &&
    typeof uid === 'string' &&
    /^[A-Za-z0-9_-]{1,80}$/.test(uid) &&
    isShortText(name, 40) &&
    isShortText(className, 50) &&
    free(number, 64) &&
    free(gender, 8) &&
    free(grade, 30)
  )
}
