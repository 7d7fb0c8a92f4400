/** Chinese figures as they are spoken: 一百二十六, 十点五, 一二六. */
export const NUMERALS = '〇零一二两三四五六七八九十百千'

const LEADING_NUMERAL = new RegExp(`^([${NUMERALS}]+)(?:点([零〇一二三四五六七八九]+))?`)
const PLACES = /^(?:([1-9])千)?(?:0?([1-9])百)?(?:0?([1-9])?(十))?(?:0?([1-9]))?$/
/** 一百二 may mean 120 or 102, and 一百十 is no number: the teacher writes them out. */
const AMBIGUOUS = /[百千](?:[1-9]$|十)/

const FIGURE = new RegExp(`[\\d${NUMERALS}]`)

/** Whether there is any figure in the text, typed or spoken. */
export const hasFigure = (text: string): boolean => FIGURE.test(fold(text))

/** Full-width figures and signs of a Chinese keyboard in their plain form, without blanks at the ends. */
export function fold(text: string): string {
  return text.replace(/[０-９．：－]/g, (wide) => String.fromCharCode(wide.charCodeAt(0) - 65248)).trim()
}

/** Turns a spoken number at the start of the text into figures; what is not clearly a number stays. */
export function readSpoken(text: string): string {
  const spoken = LEADING_NUMERAL.exec(text)
  if (!spoken?.[1]) return text
  const whole = wholeNumber(toFigures(spoken[1]))
  if (whole === undefined) return text
  const decimals = spoken[2] ? `.${toFigures(spoken[2])}` : ''
  return whole + decimals + text.slice(spoken[0].length)
}

function toFigures(numerals: string): string {
  return numerals.replace(/[^十百千]/g, (numeral) =>
    numeral === '两' ? '2' : String(Math.max(0, '零一二三四五六七八九'.indexOf(numeral))),
  )
}

function wholeNumber(figures: string): string | undefined {
  if (!/[十百千]/.test(figures)) return figures
  const places = PLACES.exec(figures)
  if (!places || AMBIGUOUS.test(figures)) return undefined
  const [, thousands, hundreds, tens, ten, ones] = places
  return String(
    Number(thousands ?? 0) * 1000 +
      Number(hundreds ?? 0) * 100 +
      (ten ? Number(tens ?? 1) * 10 : 0) +
      Number(ones ?? 0),
  )
}
