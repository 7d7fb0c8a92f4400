import { twoDigits } from '../../../kit/text/two-digits.ts'
import { cellText } from './cells.ts'

const MINUTES_AND_SECONDS = /^(\d+)\s*['′:分]\s*(\d+(?:\.\d+)?)\s*["″秒]?$/
const MINUTES_POINT_SECONDS = /^(\d+)(?:\.(\d{1,2}))?$/
const PLAIN_SECONDS = /^(\d+(?:\.\d+)?)\s*秒?$/

/**
 * A time of a scoring table in seconds, or null. "3.40" is 3 minutes 40 only where the table's unit says so:
 * a plain number is never guessed to be more than seconds.
 */
export function toSeconds(value: unknown, minuteSecond = false): number | null {
  const text = cellText(value)
  const written = MINUTES_AND_SECONDS.exec(text)
  if (written) return secondsOf(Number(written[1]), Number(written[2]))
  if (minuteSecond) {
    const [, minutes, seconds = ''] = MINUTES_POINT_SECONDS.exec(text) ?? []
    return minutes ? secondsOf(Number(minutes), Number(seconds.padEnd(2, '0'))) : null
  }
  const plain = PLAIN_SECONDS.exec(text)
  return plain ? Number(plain[1]) : null
}

/** A request to look again at a value that was read as seconds and may mean minutes.seconds; else empty. */
export function ambiguousSecondsNote(value: unknown): string {
  const text = cellText(value)
  const read = Number(text)
  if (!/^\d\.\d{1,2}$/.test(text) || read === 0) return ''
  const minutes = Math.trunc(read)
  const seconds = Math.round((read - minutes) * 100)
  const clock = `${minutes}:${twoDigits(seconds)}`
  return `「${text}」按 ${read} 秒读取；如为 ${minutes}分${seconds}秒 请写 ${clock}，或把单位改为 分.秒，请核对`
}

function secondsOf(minutes: number, seconds: number): number | null {
  return seconds < 60 ? minutes * 60 + seconds : null
}
