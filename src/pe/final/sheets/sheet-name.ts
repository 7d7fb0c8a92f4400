import { setEntry } from '../../../kit/plain-data.ts'

/** A name that a spreadsheet accepts for a sheet and that is not yet in `used`, where it is then noted. */
export function sanitizeSheetName(
  name: unknown,
  fallback?: unknown,
  used?: Record<string, unknown> | null,
): string {
  const cleaned = String(name ?? '')
    .replace(/[:\\/?*[\]]/g, '_')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, 28)
  const wanted = cleaned || String(fallback ?? '') || '批次'
  if (!used) return wanted
  let free = wanted
  for (let number = 2; Object.hasOwn(used, free); number++) free = `${wanted.slice(0, 26)}-${number}`
  setEntry(used, free, true)
  return free
}
