import { isMap } from '../plain-data.ts'

/**
 * The text by which operations, records and states are compared, here and on other devices: JSON with members
 * sorted by code unit. Unlike in a rule package's text, a member named 10 stands before one named 2.
 */
export function canonicalText(value: unknown): string {
  if (Array.isArray(value)) return `[${Array.from(value, canonicalText).join(',')}]`
  if (!isMap(value)) return JSON.stringify(value) ?? 'null'
  const members = Object.keys(value)
    .filter((name) => value[name] !== undefined)
    .sort()
    .map((name) => `${JSON.stringify(name)}:${canonicalText(value[name])}`)
  return `{${members.join(',')}}`
}

export function sameData(a: unknown, b: unknown): boolean {
  return canonicalText(a) === canonicalText(b)
}
