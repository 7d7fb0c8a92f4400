import { mapsIn, trimmed } from '../../kit/plain-data.ts'

type Scope = string | null | undefined

/** The tag that ties stored sentences to one teacher, school and computer. */
export function scopeTag(scope: Scope): string {
  return trimmed(scope) || 'local'
}

export function scopedKey(base: string, scope: Scope): string {
  return `${base}@${scopeTag(scope)}`
}

/** Copies of the entries, each with the scope's tag. */
export function tagScoped<Entry extends object>(
  entries: readonly Entry[],
  scope: Scope,
): (Entry & { scope: string })[] {
  return mapsIn(entries).map((entry) => ({ ...entry, scope: scopeTag(scope) }))
}

/** The entries that carry the scope's tag: those of anyone else never show, even under the right key. */
export function filterScoped<Entry extends { scope?: unknown }>(
  entries: readonly Entry[],
  scope: Scope,
): Entry[] {
  return mapsIn(entries).filter((entry) => entry.scope === scopeTag(scope))
}
