/** A cell as text without any white space, line breaks included; nothing gives the empty text. */
export function strip(value: unknown): string {
  return String(value ?? '').replace(/\s+/g, '')
}

/** Full-width digits and points as ASCII, without a closing percent sign: what Chinese keyboards type. */
export function numNormalize(text: string): string {
  const ascii = text.replace(/[０-９．]/g, (sign) => String.fromCharCode(sign.charCodeAt(0) - 0xfee0))
  const end = ascii.trimEnd()
  return end.endsWith('%') ? end.slice(0, -1).trimEnd() : ascii
}

/** The number that a cell holds, or null. */
export function num(value: unknown): number | null {
  if (typeof value === 'number') return finite(value)
  const text = String(value ?? '').trim()
  return read(text) ?? read(numNormalize(text).trim())
}

const read = (text: string) => (text === '' ? null : finite(Number(text)))

const finite = (value: number) => (Number.isFinite(value) ? value : null)
