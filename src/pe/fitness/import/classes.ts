import { isSet } from '../../../kit/plain-data.ts'
import type { Sex } from '../items.ts'
import { sexOf } from '../record.ts'
import { num, strip } from '../sheets/cell-text.ts'

export interface ClassReading {
  grade: number | null
  /** 0 for a bare national grade code. */
  classNo: number | null
  text: string
}

const NUMERALS = ['一', '二', '三', '四', '五', '六', '七', '八', '九', '十', '十一', '十二']

const GRADE_THEN_CLASS = /(十[一二]|[初高][一二三]|[一二三四五六七八九])[(（]?(\d+)[)）]?班?$/
const FULL_GRADE_THEN_CLASS = /^(十[一二]?|[一二三四五六七八九])年级[(（]?(\d+)[)）]?班?$/

/** The ways to write a grade, in the order in which they are tried. Each captures the word that counts. */
const GRADE_FORMS = [
  /^([初高][一二三])(?:年级?)?$/,
  /([初高]中[一二三])年级/,
  /^(大[一二三四])(?:年级)?$/,
  /([七八九789])年级/,
  /^(十[一二]?|1[012])年级/,
  /([一二三四五六])年级/,
  /([1-6])年级/,
  /^小?([一二三四五六])$/,
]

/** Grade and class number of a class entry; null for an empty one. */
export function normalizeClass(
  entry: unknown,
  sheetGrade?: number | null,
  options?: { nationalGradeCode?: boolean },
): ClassReading | null {
  if (!isSet(entry)) return null
  const text = strip(entry)
  const [, word, digits] = GRADE_THEN_CLASS.exec(text) ?? FULL_GRADE_THEN_CLASS.exec(text) ?? []
  if (word && digits) return classOf(gradeOfWord(word), digits)
  const coded = /^\d+$/.test(text) && readCode(Number(text), sheetGrade, options?.nationalGradeCode)
  return coded || { grade: sheetGrade || null, classNo: null, text }
}

/** A class under the one text that records keep: "5年级3班". */
export function classOf(grade: number, classNo: number | string): ClassReading {
  return { grade, classNo: Number(classNo), text: `${grade}年级${classNo}班` }
}

/** The grade that an entry names: 1 to 12 at school, 13 and 14 for the two halves of university. */
export function gradeFromText(entry: unknown): number | null {
  const text = strip(entry)
  for (const form of GRADE_FORMS) {
    const word = form.exec(text)?.[1]
    if (word) return gradeOfWord(word)
  }
  const grade = num(text)
  return isSchoolGrade(grade) ? grade : null
}

export function isSchoolGrade(grade: unknown): grade is number {
  return typeof grade === 'number' && Number.isInteger(grade) && grade >= 1 && grade <= 12
}

/** The sex that an entry names, or null. */
export function normGender(entry: unknown): Sex | null {
  const text = strip(entry)
  if (['男', '1男', '男生'].includes(text)) return 1
  return ['女', '2女', '女生'].includes(text) ? 2 : sexOf(num(entry))
}

function gradeOfWord(word: string): number {
  const year = NUMERALS.indexOf(word.replace(/^[初高大]中?/, '')) + 1
  if (word.startsWith('初')) return 6 + year
  if (word.startsWith('高')) return 9 + year
  if (word.startsWith('大')) return year <= 2 ? 13 : 14
  return year || Number(word)
}

function readCode(code: number, sheetGrade?: number | null, national = false): ClassReading | null {
  if (sheetGrade && code >= 1 && code <= 30) return classOf(sheetGrade, code)
  if (code >= 11 && code <= 19) return { grade: code - 10, classNo: 0, text: `${code - 10}年级` }
  if (code >= 101 && code <= 999 && code % 100 > 0) {
    const first = Math.floor(code / 100)
    // In a national code, and above primary school, the first digit counts within the stage.
    const isGrade = !sheetGrade || (sheetGrade <= 6 && first <= 6 && !national)
    return classOf(isGrade ? first : sheetGrade, code % 100)
  }
  return code >= 21 && code <= 99 && code % 10 > 0 ? classOf(Math.floor(code / 10), code % 10) : null
}
