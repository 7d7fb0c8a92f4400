/** The one spelling under which headers and item names are compared. */
export function normName(value: unknown): string {
  return String(value ?? '')
    .replace(/\s+/g, '')
    .replaceAll('（', '(')
    .replaceAll('）', ')')
    .replaceAll('一分钟', '1分钟')
}
