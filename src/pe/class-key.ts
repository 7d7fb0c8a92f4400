const DIGITS = '一二三四五六七八九'
const SECONDARY_GRADES = ['初一', '初二', '初三', '高一', '高二', '高三']
const FIRST_SECONDARY_GRADE = 7

/** How the grades 1 to 12 are written, each at the place of its number. */
export const GRADE_CN: readonly string[] = ['', ...'一二三四五六', ...SECONDARY_GRADES]

/**
 * One key for the many spellings of a class: 初三(1)班, 九年级1班 and 9年级01班 are all "91".
 * Stored keys depend on every step, also where the outcome is odd (五年级十二班 is "52").
 */
export function normClass(value: unknown): string {
  return String(value ?? '')
    .replace(/[（）()\s]/g, '')
    .toLowerCase()
    .replace(/[年级]/g, '')
    .replace(/班$/, '')
    .replace(/^[初高][一二三]/, (grade) => String(FIRST_SECONDARY_GRADE + SECONDARY_GRADES.indexOf(grade)))
    .replace(/([一二三四五六七八九]?)十([一二三四五六七八九]?)/g, (_, tens: string, ones: string) =>
      String((digitOf(tens) || 1) * 10 + digitOf(ones)),
    )
    .replace(/[一二三四五六七八九]/g, (digit) => String(digitOf(digit)))
    .replace(/[^0-9a-z\u4e00-\u9fa5]/g, '')
    .replace(/^([2-9])0(\d)$/, '$1$2')
    .replace(/^([\u4e00-\u9fa5]+)0+(\d{1,2})$/, '$1$2')
}

/** The value of a Chinese digit from 一 to 九; 0 for none. */
export function digitOf(digit: string): number {
  return digit ? DIGITS.indexOf(digit) + 1 : 0
}
