import { textOf } from '../../../kit/plain-data.ts'
import { clockTime, localDate } from '../../../kit/time/local-date.ts'

const MOMENT = /\d{4}-\d\d-\d\dT\d\d:\d\d(?::\d\d(?:\.\d+)?)?(?:Z|[+-]\d\d:\d\d)?/

/**
 * A moment that the computer has written down, by the phone's clock: 2026-03-09 14:05. Nothing for a text that
 * names none.
 */
export function momentOf(text: string): string | undefined {
  const [written = ''] = MOMENT.exec(text) ?? []
  const time = new Date(written)
  if (Number.isNaN(time.getTime())) return undefined
  return `${localDate(Date, time)} ${clockTime(time)}`
}

/** When the computer last put its configuration together, such as 03-09 14:05. */
export function mirrorTime(value: unknown): string {
  const text = textOf(value)
  return momentOf(text)?.slice('2026-'.length) ?? (text || '尚未镜像')
}
