/** A value as text without the white space around it; empty for a missing one. */
export function text(value: unknown): string {
  return String(value ?? '').trim()
}

/** A value as whole points, halves going up; 0 for what is no number. */
export function whole(value: unknown): number {
  const rounded = Math.round(Number(value))
  return Number.isFinite(rounded) ? rounded + 0 : 0
}

/** The objects in a list, as a new list. Stored data may hold anything, and what is no list counts as empty. */
export function objectsIn<T extends object>(list: readonly T[] | null | undefined): T[] {
  return Array.isArray(list) ? list.filter((entry) => typeof entry === 'object' && entry !== null) : []
}

/** The ids in a list: trimmed, none empty, each once, in the order first seen. */
export function distinctIds(list: readonly unknown[] | undefined): string[] {
  return Array.isArray(list) ? [...new Set(list.map(text).filter(Boolean))] : []
}

/** Orders texts by their code units: the same on every machine, whatever its language. */
export function byCodeUnits(a: string, b: string): number {
  return a < b ? -1 : Number(a > b)
}
