import { listOf } from '../../../kit/plain-data.ts'
import { toTenth } from '../../fitness/rounding.ts'
import { extremesOf, numbersOf, numText, percentOf, roundedMean } from '../scoring/numbers.ts'

/** Counts of totals: `you` from 90 % of the full mark, `liang` from 80 %, `jige` from 60 %, `weak` below. */
export interface TotalBands {
  /** How many totals there are; every average and rate is out of these. */
  n: number
  you: number
  liang: number
  jige: number
  weak: number
  missing: number
  /** `weak` and `missing` together. */
  dai: number
  avg: number | null
  max: number | null
  min: number | null
  youRate: number | null
  youLiangRate: number | null
  passRate: number | null
}

export interface Band6 {
  key: 'you' | 'liang' | 'to_liang' | 'jige' | 'to_jige' | 'bujige' | 'unknown'
  label: string
  foot: string
}

export function totalBands(
  totals: readonly (number | null | undefined)[] | null | undefined,
  maxScore?: number | null,
): TotalBands {
  const fullMark = numText(maxScore) || 100
  const present = numbersOf(listOf(totals))
  const reaching = (share: number) => present.filter((total) => total / fullMark >= share).length
  const n = present.length
  const rateOf = (count: number) => (n > 0 ? percentOf(count, n) : null)
  const excellent = reaching(0.9)
  const good = reaching(0.8)
  const passed = reaching(0.6)
  return {
    n,
    you: excellent,
    liang: good - excellent,
    jige: passed - good,
    weak: n - passed,
    missing: listOf(totals).length - n,
    dai: listOf(totals).length - passed,
    avg: roundedMean(present, toTenth),
    ...extremesOf(present),
    youRate: rateOf(excellent),
    youLiangRate: rateOf(good),
    passRate: rateOf(passed),
  }
}

/** A gentler scale for display only. Where it is kinder than the official one, its footnote says so. */
export function band6OfPct(percentage: unknown): Band6 {
  const value = numText(percentage)
  if (value === null) return { key: 'unknown', label: '—', foot: '' }
  if (value >= 90) return { key: 'you', label: '优秀', foot: '' }
  if (value >= 80) return { key: 'liang', label: '良好', foot: '' }
  if (value >= 70) return { key: 'to_liang', label: '待提升至良好', foot: `距良好差${toTenth(80 - value)}分` }
  if (value >= 60) return { key: 'jige', label: '及格', foot: '' }
  if (value < 45) return { key: 'bujige', label: '不及格', foot: '' }
  const foot = `距及格线差${toTenth(60 - value)}分；此段官方口径为不及格`
  return { key: 'to_jige', label: '待提升至及格', foot }
}
