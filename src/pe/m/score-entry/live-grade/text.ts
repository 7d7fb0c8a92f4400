import { readNumber } from './judge.ts'

/** What is missing to a target, such as "再快 0.15 秒". */
export function gapText(gap: number, unit: string | undefined, lowerBetter: boolean): string {
  const far = unit === 'cm' || unit === 'm' || unit === '厘米' || unit === '米'
  return `${lowerBetter ? '再快' : far ? '再远' : '再多'} ${distance(Math.abs(gap), unit)}`
}

/** A result in its unit; from a minute on as minutes and seconds. */
export function rawText(raw: unknown, unit: string | undefined): string {
  const value = readNumber(raw)
  if (value === undefined) return ''
  switch (unit) {
    case 'ms':
      return duration(value / 1000)
    case 'minsec':
      return duration(value)
    case 's':
      return `${shortNumber(value, 2)} 秒`
    case 'count':
      return `${shortNumber(value, 2)} 个`
    case 'cm':
      return `${shortNumber(value, 2)} 厘米`
    case 'm':
      return `${shortNumber(value, 2)} 米`
    case 'ml':
      return `${shortNumber(value, 2)} 毫升`
    default:
      return unit ? `${shortNumber(value, 2)} ${unit}` : shortNumber(value, 2)
  }
}

/** A number with at most so many decimals, without zeros at the end. */
export function shortNumber(value: number, decimals: number): string {
  return String(Number(value.toFixed(decimals)))
}

export function rateText(rate: number | undefined): string {
  return rate === undefined ? '—' : `${Math.round(rate * 100)}%`
}

function distance(gap: number, unit: string | undefined): string {
  switch (unit) {
    case 'ms':
      return `${step(gap / 1000, 1)} 秒`
    case 's':
    case 'minsec':
    case '秒':
      return `${step(gap, 2)} 秒`
    case 'm':
    case '米':
      return gap < 1 ? `${step(gap * 100, 0)} 厘米` : `${step(gap, 2)} 米`
    case 'cm':
    case '厘米':
      return `${step(gap, 1)} 厘米`
    case 'ml':
    case '毫升':
      return `${step(gap, 0)} 毫升`
    case 'count':
    case '次':
    case '个':
      return `${gap > 0 ? Math.max(1, Math.ceil(gap - 1e-9)) : 0} 个`
    default:
      return unit ? `${step(gap, 2)} ${unit}` : step(gap, 2)
  }
}

/** "再快 0 秒" would read as if the target were reached: something that is missing is at least one step. */
function step(gap: number, decimals: number): string {
  const text = shortNumber(gap, decimals)
  return text === '0' && gap > 0 ? shortNumber(10 ** -decimals, decimals) : text
}

function duration(seconds: number): string {
  // Rounded before it is split, or 119.97 seconds would read 1′60″.
  if (Math.round(seconds * 100) < 6000) return `${shortNumber(seconds, 2)} 秒`
  const tenths = Math.round(seconds * 10)
  return `${Math.floor(tenths / 600)}′${shortNumber((tenths % 600) / 10, 1).padStart(2, '0')}″`
}
