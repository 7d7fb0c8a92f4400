/** Such as 05, for clocks, dates and numbers in a list. */
export function twoDigits(number: number): string {
  return String(number).padStart(2, '0')
}
