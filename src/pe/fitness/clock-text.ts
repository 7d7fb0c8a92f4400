/** Milliseconds as minutes and seconds, `1'39"`; seconds keep up to two decimals. */
export function msToClock(ms: number | null | undefined): string | null {
  if (ms == null) return null
  let minutes = Math.floor(ms / 60_000)
  let seconds = Math.round((ms / 1000 - minutes * 60) * 100) / 100
  if (seconds >= 60) {
    minutes += 1
    seconds = 0
  }
  return `${minutes}'${seconds < 10 ? '0' : ''}${seconds}"`
}

/** Milliseconds as the number that score sheets write for a time: 1 min 39 s is 1.39. */
export function msToLookupNum(ms: number | null | undefined): number | null {
  if (ms == null) return null
  const seconds = Math.round(ms / 1000)
  return (100 * Math.floor(seconds / 60) + (seconds % 60)) / 100
}

/**
 * The milliseconds that a bare number means in a column of middle-distance times, or null:
 * 4 is four minutes, 59 is seconds, 1.3 is 1 min 30 s, 218.5 is seconds, 60000 and more is milliseconds already.
 */
export function smartNumToMs(value: number): number | null {
  if (!Number.isFinite(value) || value < 0) return null
  if (value >= 60_000) return Math.round(value)
  if (value >= 60) return Math.round(value * 1000)
  const cents = Math.round(value * 100) / 100
  // Spreadsheets store 2.3 as 2.3000000000000003; more than such a residue is no time that anyone wrote.
  if (Math.abs(value - cents) >= 1e-9) return null
  if (Number.isInteger(cents)) return cents * (cents < 10 ? 60_000 : 1000)
  const [minutes, digits = ''] = String(cents).split('.')
  const seconds = Number(digits.padEnd(2, '0'))
  return seconds > 59 ? null : Number(minutes) * 60_000 + seconds * 1000
}
