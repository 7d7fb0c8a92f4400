/** The value, held between two bounds. `least` wins where there is no room. */
export function clamp(value: number, least: number, most: number): number {
  return Math.max(least, Math.min(value, most))
}

export function sumOf(numbers: readonly number[]): number {
  return numbers.reduce((sum, number) => sum + number, 0)
}
