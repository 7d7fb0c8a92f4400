import { trimmed } from '../../kit/plain-data.ts'

const CN_DIGITS: Readonly<Record<string, number>> = {
  一: 1,
  二: 2,
  两: 2,
  三: 3,
  四: 4,
  五: 5,
  六: 6,
  七: 7,
  八: 8,
  九: 9,
}

/** Up to three figures, or a Chinese number below 100. Null for anything else: 三五 may be "three or five". */
export function cnNumber(word: unknown): number | null {
  const said = trimmed(word)
  if (/^\d{1,3}$/.test(said)) return Number(said)
  if (/^[一二两三四五六七八九]$/.test(said)) return CN_DIGITS[said] ?? null
  const match = /^([一二两三四五六七八九]?)十([一二两三四五六七八九]?)$/.exec(said)
  if (!match) return null
  const [, tens = '', ones = ''] = match
  return (CN_DIGITS[tens] ?? 1) * 10 + (CN_DIGITS[ones] ?? 0)
}

/**
 * One key for the ways to say a class: 五一班 and 5年级1班 are both "51". The numerals of grade and class
 * are read apart, or 五年级十一班 would be fifty-one too. Unlike that of `class-key.ts`, this key is never stored.
 */
export function normClass(value: unknown): string {
  return trimmed(value)
    .replace(/\s/g, '')
    .toLowerCase()
    .replace(/[（）()·年级]+/g, ' ')
    .trim()
    .replace(/班$/, '')
    .replace(/^初([一二三])/, (_, year: string) => String(6 + Number(cnNumber(year))))
    .replace(/[一二三四五六七八九]?十[一二三四五六七八九]?|[一二三四五六七八九]/g, (numeral) =>
      String(cnNumber(numeral)),
    )
    .replace(/[^0-9a-z\u4e00-\u9fa5]/g, '')
}
