import { twoDigits } from '../../../kit/text/two-digits.ts'

/** Minutes, seconds and hundredths, cut off and never rounded up: a full minute shows only once it is over. */
export function clockText(ms: number): string {
  return clockParts(ms).join('')
}

/** The same text in two pieces, so that the hundredths can be drawn smaller. */
export function clockParts(ms: number): [main: string, hundredths: string] {
  const hundredths = Math.floor(ms / 10)
  const seconds = Math.floor(hundredths / 100)
  return [
    `${twoDigits(Math.floor(seconds / 60))}:${twoDigits(seconds % 60)}`,
    `.${twoDigits(hundredths % 100)}`,
  ]
}

/** A lap as result lists round it, to 0.01 s, so that the stopwatch and the list never show two times. */
export function lapText(ms: number): string {
  return clockText(Math.round(Math.round(ms) / 10) * 10)
}
