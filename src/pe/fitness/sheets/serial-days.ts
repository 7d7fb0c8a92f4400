const DAY_MS = 86_400_000

/** Spreadsheets count days from here. */
const DAY_ZERO = Date.UTC(1899, 11, 30)

const WRITTEN_DAY = /^(\d{4})[-/.年]\s*(\d{1,2})[-/.月]\s*(\d{1,2})\s*日?$/

/** "2014/9/1" and "2014年9月1日" as "2014-09-01"; null for any other text. */
export function dayOfText(text: string): string | null {
  const [, year, month = '', day = ''] = WRITTEN_DAY.exec(text.trim()) ?? []
  return year ? `${year}-${month.padStart(2, '0')}-${day.padStart(2, '0')}` : null
}

/** The day, `YYYY-MM-DD`, that a spreadsheet's number stands for; null beyond the calendar. */
export function dayOfSerial(serial: number): string | null {
  const date = new Date(DAY_ZERO + serial * DAY_MS)
  return Number.isNaN(date.getTime()) ? null : date.toISOString().slice(0, 10)
}

/** The number of a day; null for one that the calendar doesn't have. */
export function serialOfDay(day: string): number | null {
  const serial = (Date.parse(day) - DAY_ZERO) / DAY_MS
  return dayOfSerial(serial) === day ? serial : null
}
