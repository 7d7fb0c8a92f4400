import { trimmed } from '../../kit/plain-data.ts'

/** A value as whole points, halves going up; 0 for what is no number. */
export function whole(value: unknown): number {
  const rounded = Math.round(Number(value))
  return Number.isFinite(rounded) ? rounded + 0 : 0
}

/** The ids in a list: trimmed, none empty, each once, in the order first seen. */
export function distinctIds(list: readonly unknown[] | undefined): string[] {
  return Array.isArray(list) ? [...new Set(list.map(trimmed).filter(Boolean))] : []
}
