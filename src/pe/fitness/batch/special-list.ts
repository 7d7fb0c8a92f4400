import { trimmed } from '../../../kit/plain-data.ts'

/** An entry of the list of students with a special constitution. */
export interface SpecialEntry {
  name?: string | null
  /** Empty: the entry holds for every student of that name. */
  class_text?: string | null
  /** First and last day, `YYYY-MM-DD`; empty means no limit. */
  start?: string | null
  end?: string | null
}

const DAY = /^\d{4}-\d{2}-\d{2}$/

/** A student number that can be shown: its first character and its last four. */
export function maskUid(uid: string | number | null | undefined): string {
  const text = String(uid ?? '')
  if (text === '') return ''
  return `${text.slice(0, 1)}***${text.length > 5 ? text.slice(-4) : ''}`
}

/** A key under which the spellings of one class are equal: "五(3)班", "5年级3班" and "53" give "53". */
export function clsKeyPe(classText: string | null | undefined): string {
  return trimmed(classText)
    .replace(/[(（]\s*(\d+)\s*[)）]/, '年级$1')
    .replace(/^[一二三四五六七八九]/, (digit) => String('一二三四五六七八九'.indexOf(digit) + 1))
    .replace(/年级|班|\s/g, '')
}

/** Whether an entry holds on a day. Without a valid day every entry does: no student may be overlooked. */
export function specialActive(entry: SpecialEntry, today?: string | null): boolean {
  const day = trimmed(today)
  if (!DAY.test(day)) return true
  const start = trimmed(entry.start)
  const end = trimmed(entry.end)
  return !(DAY.test(start) && start > day) && !(DAY.test(end) && end < day)
}

/** Whether an entry names a class. One without may mean a namesake and wants the teacher's eye. */
export function specialIsBound(entry: SpecialEntry): boolean {
  return trimmed(entry.class_text) !== ''
}

/** The entries that hold for a student. */
export function matchSpecial(
  name: string | null | undefined,
  classText: string | null | undefined,
  list: readonly SpecialEntry[],
  today?: string | null,
): SpecialEntry[] {
  const student = trimmed(name)
  if (student === '') return []
  const cls = clsKeyPe(classText)
  return list.filter(
    (entry) =>
      specialActive(entry, today) &&
      trimmed(entry.name) === student &&
      (!specialIsBound(entry) || clsKeyPe(entry.class_text) === cls),
  )
}
