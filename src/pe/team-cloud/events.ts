import { fieldsOf } from '../../kit/plain-data.ts'
import { rowsOf } from './envelope.ts'

/** The events that the cloud knows, by its keys. */
export type SportsCatalog = Readonly<Record<string, { higherBetter: boolean; unit: string }>>

/** From the phone's event keys to the cloud's, one to one. */
export const EVENT_MAP: Readonly<Record<string, string>> = {
  '60m': '60m',
  '100m': '100m',
  '200m': '200m',
  '400m': '400m',
  '600m': '600m',
  '800m': '800m',
  '1000m': '1000m',
  '1500m': '1500m',
  '3000m': '3000m',
  hj: 'high_jump',
  lj: 'long_jump',
  slj: 'slj',
  sttj: 'sttj',
  sb: 'softball',
  sp: 'shot_put',
  medball: 'medball',
}

export function cloudEventOf(localKey: string): string | null {
  return (Object.hasOwn(EVENT_MAP, localKey) && EVENT_MAP[localKey]) || null
}

/** Whether the cloud would rank results of this event the right way round. */
export function cloudEventUsable(
  localKey: string,
  catalog?: SportsCatalog | null,
  localHigherBetter?: boolean,
): boolean {
  const key = cloudEventOf(localKey)
  if (!key) return false
  // The cloud takes an event that it does not know for lower-is-better, and may not know this jump yet.
  if (!catalog) return key !== 'sttj'
  const known = catalog[key]
  if (!known) return false
  return typeof localHigherBetter !== 'boolean' || localHigherBetter === known.higherBetter
}

/** Null for a universe without events. Of two items with one key the first counts. */
export function catalogOf(universe: unknown): SportsCatalog | null {
  const items = rowsOf(fieldsOf(universe)['sports'])
    .flatMap((sport) => rowsOf(sport['groups']))
    .flatMap((group) => rowsOf(group['items']))
  const catalog = new Map<string, SportsCatalog[string]>()
  for (const { key, higherBetter, unit } of items) {
    if (!key || catalog.has(String(key))) continue
    catalog.set(String(key), {
      higherBetter: Boolean(higherBetter),
      unit: typeof unit === 'string' ? unit : '',
    })
  }
  return catalog.size > 0 ? Object.fromEntries(catalog) : null
}
