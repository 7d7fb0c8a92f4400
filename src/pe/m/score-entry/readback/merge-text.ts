import { scalarText } from '../../../../kit/plain-data.ts'

/** A score as the computer holds it. */
export interface ComputerScoreRow {
  student_uid: string
  raw?: unknown
  /** A code, possibly empty. */
  unit?: string
  score?: unknown
  [more: string]: unknown
}

const UNIT_WORDS: Readonly<Record<string, string>> = {
  s: '秒',
  count: '次',
  cm: '厘米',
  m: '米',
  kg: '千克',
  ml: '毫升',
  minsec: '分.秒',
}

/** A row of the computer as the list shows it: the result, and its score where that says something more. */
export function computerValue(
  row: ComputerScoreRow,
  query: { domain: string; unit?: string | undefined },
): string {
  const [raw, score] = [scalarText(row.raw), scalarText(row.score)]
  const result = raw && resultText(raw, row.unit ?? '', query)
  const points = score && `${score} 分`
  if (result && points && score !== raw) return `${result} · ${points}`
  return result || points || '—'
}

function resultText(
  raw: string,
  code: string,
  { domain, unit }: { domain: string; unit?: string | undefined },
) {
  if (domain === 'fitness' && code === 'ms' && /^\d+$/.test(raw)) {
    const [minutes, rest] = [Math.floor(Number(raw) / 60_000), Number(raw) % 60_000]
    return `${minutes}分${rest / 1000}秒`
  }
  const known = code || unit || (domain === 'entrance' ? '单位待核对' : '')
  const word = Object.hasOwn(UNIT_WORDS, known) ? UNIT_WORDS[known] : known
  return word ? `${raw} ${word}` : raw
}
