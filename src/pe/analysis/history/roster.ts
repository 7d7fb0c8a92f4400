import { fieldsOf, listOf, textOf } from '../../../kit/plain-data.ts'

export interface RosterIndex {
  /** Empty unless exactly one student has the number. */
  uidOf(number: unknown): string
}

const NUMERALS = '一二三四五六七八九十'

export function buildRosterIndex(students: unknown): RosterIndex {
  const uids = new Map<string, string>()
  for (const { student_number, student_uid } of listOf(students).map(fieldsOf)) {
    const number = textOf(student_number).trim()
    if (number) uids.set(number, uids.has(number) ? '' : textOf(student_uid).trim())
  }
  return { uidOf: (number) => uids.get(textOf(number).trim()) ?? '' }
}

/** Eight hex digits that name a set of students, in whatever order. */
export function workspaceHashOf(uids: unknown): string {
  const joined = listOf(uids).filter(Boolean).map(textOf).sort().join('|')
  return fnv1aBytes(joined).toString(16).padStart(8, '0')
}

/** 32-bit FNV-1a over the text's UTF-8 bytes. */
export function fnv1aBytes(text?: string | null): number {
  const bytes = new TextEncoder().encode(text ?? '')
  return bytes.reduce((hash, byte) => Math.imul(hash ^ byte, 16_777_619), 2_166_136_261) >>> 0
}

/** 五(1)班 and 五年级1班 both give 51. Simpler than the class key of the exam cores, and no stand-in for it. */
export function normalizeClassText(text: unknown): string {
  return textOf(text)
    .replace(/[\s()（）]/g, '')
    .replace(/[一二三四五六七八九十]/g, (numeral) => String(NUMERALS.indexOf(numeral) + 1))
    .replaceAll('年级', '')
    .replace(/班$/, '')
}
