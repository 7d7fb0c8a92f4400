import { textOf } from '../../../kit/plain-data.ts'

export const CN_NUM: Readonly<Record<string, number>> = Object.fromEntries(
  [...'一二三四五六七八九十', '十一', '十二'].map((numeral, index) => [numeral, index + 1]),
)

/** Ways to write a grade, the surest first, each with the years that lie before what it counts. */
const GRADE_FORMS: readonly [form: RegExp, yearsBefore: number][] = [
  [/初([一二三])/, 6],
  [/高([一二三])/, 9],
  [/(十[一二])/, 0],
  [/(?:^|[^十])([一二三四五六七八九])年级/, 0],
  [/([789]|1[012])年级/, 0],
  [/(?:^|\D)([1-6])年级/, 0],
  [/(?:^|[^十])([一二三四五六七八九])[(（]?\d/, 0],
]

/** One key for a class however it is written: 7-3, the grade alone, or "?" for a grade that cannot be read. */
export function classKeyOf(value: unknown): string {
  const text = textOf(value).replace(/\s/g, '')
  if (!text) return ''
  const [grade, number] = /^\d+$/.test(text) ? fromDigits(Number(text)) : [gradeIn(text), numberIn(text)]
  return `${grade ?? '?'}${number === undefined ? '' : `-${number}`}`
}

/** Without grade and number a key matches nothing: pupils of two classes must never be taken for one. */
export const isWholeKey = (key: string): boolean => /^\d+-\d+$/.test(key)

function gradeIn(text: string): number | undefined {
  for (const [form, yearsBefore] of GRADE_FORMS) {
    const written = form.exec(text)?.[1]
    if (written) return yearsBefore + (CN_NUM[written] ?? Number(written))
  }
  return undefined
}

function numberIn(text: string): number | undefined {
  const written = (/(\d+)班/.exec(text) ?? /[(（](\d+)[)）]/.exec(text))?.[1]
  return written ? Number(written) : undefined
}

function fromDigits(n: number): [grade: number | undefined, number: number | undefined] {
  if (n > 100) return [n < 1000 ? Math.floor(n / 100) : undefined, n % 100 || undefined]
  if (n >= 21 && n <= 99) return [Math.floor(n / 10), n % 10 || undefined]
  return [n >= 11 && n <= 19 ? n - 10 : undefined, undefined]
}
