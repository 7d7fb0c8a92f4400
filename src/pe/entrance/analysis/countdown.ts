const DAY_MS = 86_400_000

/** The line that tells how long it is until the exam, counted from the first of `from` that is a date. */
export function countdownText(examDate: string | undefined, from: readonly string[]): string | undefined {
  const exam = dayNumber(examDate ?? '')
  const today = from.map(dayNumber).find((day) => day !== undefined)
  if (exam === undefined || today === undefined) return undefined
  const days = exam - today
  if (days >= 7) return `⏰ 距考试还有 ${Math.floor(days / 7)} 周（约 ${days} 天）`
  if (days > 0) return `⏰ 距考试还有 ${days} 天`
  return days === 0 ? '⏰ 今天就是考试日' : `⏰ 考试日期已过（${examDate}）`
}

/** In UTC, where no day is shorter or longer than another. */
function dayNumber(text: string): number | undefined {
  const date = /^\s*(\d{4})-(\d{1,2})-(\d{1,2})/.exec(text)
  return date ? Date.UTC(Number(date[1]), Number(date[2]) - 1, Number(date[3])) / DAY_MS : undefined
}
