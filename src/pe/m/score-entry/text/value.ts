/*
 * Turns one written or spoken result into a plain value in the project's unit, or into an issue to
 * show the teacher. The text is folded and its spoken numbers become digits, then one pattern
 * splits number and unit, and the unit's word decides which form is allowed.
 */
import { fold, readSpoken } from './numbers.ts'

export type ValueReading = { value: string; issue?: undefined } | { issue: string; value?: undefined }

const UNIT_WORDS = new Map(
  Object.entries({
    count: '次',
    times: '次',
    个: '次',
    下: '次',
    s: '秒',
    sec: '秒',
    second: '秒',
    minsec: '分:秒',
    ms: '分:秒',
    '分.秒': '分:秒',
    分秒: '分:秒',
    cm: '厘米',
    m: '米',
    ml: '毫升',
    kg: '千克',
    公斤: '千克',
    score: '分',
    points: '分',
  }),
)

/** The word for a project's unit code; a unit that is a word already stays as it is. */
export function unitLabel(unit: string | undefined): string {
  const code = fold(unit ?? '').toLowerCase()
  return UNIT_WORDS.get(code) ?? code
}

/** Reads one result as a teacher writes or says it, in the project's unit. */
export function readValue(input: string, unit: string | undefined): ValueReading {
  const expected = unitLabel(unit)
  const timed = expected === '分:秒' || expected === '秒'
  let text = readSpoken(fold(input))
  if (!text) return { issue: '缺少成绩' }
  if (timed) {
    // Turns 3分25秒 into 3:25. The seconds are read again because they may still be in words, as in
    // 3分二十五秒.
    text = text.replace(
      /^(\d+)\s*分\s*(.+?)\s*秒?$/,
      (_, minutes: string, seconds: string) => `${minutes}:${readSpoken(seconds)}`,
    )
  }

  const parts =
    /^(?<number>[+-]?(?:\d+(?:\.\d+)?|\.\d+)|(?<minutes>\d+):(?<seconds>\d{1,2})(?<decimals>\.\d+)?)\s*(?<unit>[^\d\s]*)$/.exec(
      text,
    )?.groups
  if (!parts) return { issue: '请核对数字和单位' }
  const { number = '', minutes, seconds = '', decimals = '' } = parts
  if (parts['unit'] && unitLabel(parts['unit']) !== expected) {
    return { issue: `单位不符，请按${expected || '本项目单位'}填写` }
  }

  if (minutes !== undefined) {
    const whole = Number(minutes) * 60
    if (!timed || Number(seconds) >= 60 || !Number.isSafeInteger(whole)) return { issue: '请核对分、秒格式' }
    // The decimals are appended as text, which avoids rounding errors: 3:05.07 gives 180 + 5, then
    // 185.07.
    return { value: expected === '秒' ? String(Number(`${whole + Number(seconds)}${decimals}`)) : number }
  }
  if (expected === '次' && !/^\d+$/.test(number)) return { issue: '次数须为非负整数' }
  if (!Number.isFinite(Number(number))) return { issue: '请核对数字' }
  return { value: number }
}
