/** By how much the last result is better than the first, to two decimals; null unless both are results. */
export function trainingGain(first: unknown, last: unknown, higherBetter?: boolean): number | null {
  if (!isResult(first) || !isResult(last)) return null
  return Number((higherBetter ? last - first : first - last).toFixed(2))
}

function isResult(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value) && value > 0
}
