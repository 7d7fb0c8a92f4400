import { smartNumToMs } from '../clock-text.ts'
import { type ItemKey, MS_LOOKUP_ITEMS } from '../items.ts'
import { num, numNormalize, strip } from '../sheets/cell-text.ts'

/** For middle-distance times, where "4" is four minutes and "1.3" is 1 min 30 s. */
export const DASH_MIN = Object.freeze({ dashMin: true })

const MINUTES_SECONDS = /^(\d+)['′:分：](\d+(?:\.\d+)?)["″秒]?$/
const STOPWATCH = /^(\d+)['′](\d+)["″](\d+)$/

/** A time entry as whole milliseconds, or null. A bare number is seconds unless `DASH_MIN` is passed. */
export function parseTimeToMs(entry: unknown, options?: { dashMin?: boolean } | null): number | null {
  const dashMin = Boolean(options?.dashMin)
  if (typeof entry === 'number') return dashMin ? smartNumToMs(entry) : toMs(entry)
  const text = numNormalize(String(entry ?? '').trim())

  const clock = MINUTES_SECONDS.exec(text)
  if (clock) {
    const seconds = Number(clock[2])
    return dashMin && seconds >= 60 ? null : toMs(Number(clock[1]) * 60 + seconds)
  }
  const stopped = STOPWATCH.exec(text)
  if (stopped) return toMs(Number(stopped[1]) * 60 + Number(`${stopped[2]}.${stopped[3]}`))

  if (dashMin) return dashMinuteMs(text)
  return /^\d+(\.\d+)?$/.test(text) ? toMs(Number(text)) : null
}

/** A cell as a result in its item's storage unit, or null. */
export function readResult(item: ItemKey, cell: unknown): number | null {
  if (MS_LOOKUP_ITEMS.has(item)) return longRunMs(cell)
  return num(cell) ?? (item === 'run_50m_s' ? handTimedSeconds(cell) : null)
}

function longRunMs(cell: unknown): number | null {
  if (typeof cell === 'string') return parseTimeToMs(asciiQuotes(cell), DASH_MIN)
  return typeof cell === 'number' && cell > 0 && cell < 1 ? timeOfDayMs(cell) : parseTimeToMs(cell, DASH_MIN)
}

/** Spreadsheets take a typed 3:58 for a time of day, and keep it as a fraction of one. */
function timeOfDayMs(days: number): number {
  const seconds = Math.round(days * 86_400)
  // Nobody runs for half an hour: the hours and minutes were meant as minutes and seconds.
  return seconds < 1800 ? Math.round(days * 86_400_000) : Math.floor(seconds / 60) * 1000
}

/** As people write down what a watch in the hand shows: `7"9`, `8″05`, `8.5秒`, or with the quotes of a Chinese keyboard. */
function handTimedSeconds(cell: unknown): number | null {
  const text = asciiQuotes(numNormalize(strip(cell))).replaceAll('秒', '"')
  const [, seconds, part = '0'] = /^(\d+)(?:[."](\d{1,2}))?"?$/.exec(text) ?? []
  return seconds === undefined ? null : num(`${seconds}.${part}`)
}

const asciiQuotes = (text: string) => text.replace(/[″“”＂]|['′‘’]{2}/g, '"').replace(/[′‘’]/g, "'")

function dashMinuteMs(text: string): number | null {
  const [, before, after] = /^(\d+)(?:\.(\d*))?$/.exec(text) ?? []
  if (before === undefined) return null
  if (after === undefined) return smartNumToMs(Number(before))
  // Nobody runs for an hour: such a number is seconds.
  if (Number(before) >= 60) return toMs(Number(text))
  const seconds = Number(after.padEnd(2, '0'))
  return after.length > 2 || seconds > 59 ? null : toMs(Number(before) * 60 + seconds)
}

const toMs = (seconds: number) => (Number.isFinite(seconds) ? Math.round(seconds * 1000) : null)
