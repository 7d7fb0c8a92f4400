/** Such as 08:05. */
export function clockTime(time: Date): string {
  return [time.getHours(), time.getMinutes()].map((part) => String(part).padStart(2, '0')).join(':')
}

const MOMENT = /\d{4}-\d\d-\d\dT\d\d:\d\d(?::\d\d(?:\.\d+)?)?(?:Z|[+-]\d\d:\d\d)?/

/**
 * A moment that the computer has written down, by the phone's clock: 2026-03-09 14:05. Nothing for a text that
 * names none.
 */
export function momentOf(text: string): string | undefined {
  const [written = ''] = MOMENT.exec(text) ?? []
  const time = new Date(written)
  if (Number.isNaN(time.getTime())) return undefined
  const day = [time.getFullYear(), time.getMonth() + 1, time.getDate()]
  return `${day.map((part) => String(part).padStart(2, '0')).join('-')} ${clockTime(time)}`
}
