import { isMap, isSet, setEntry } from '../../../../kit/plain-data.ts'
import type { AnalysisRecord } from '../../../fitness/analysis/record.ts'
import type { FeedFitnessRecord } from '../../feed/feed.ts'

type Copy = Record<string, unknown>

/**
 * A record that the scorer may complete in place. All that it writes to is copied, and nothing is mended on the
 * way: a damaged provenance stays damaged, so that the scorer refuses it.
 */
export function candidateOf(record: FeedFitnessRecord): AnalysisRecord {
  const items: Copy = {}
  for (const [key, value] of Object.entries(record.items ?? {})) {
    if (isSet(value)) setEntry<unknown>(items, key, isMap(value) ? copyOf(value) : { raw: value })
  }
  const candidate = copyOf(record)
  put(candidate, 'items', items)
  if (Array.isArray(record.flags)) put(candidate, 'flags', [...record.flags])
  const total = copyMember(candidate, 'total')
  if (total) copyMembers(total)
  const provenance = copyMember(candidate, '_scoreMeta')
  const sources = provenance && copyMember(provenance, 'sources')
  for (const name of ['items', 'totals']) {
    const branch = sources && copyMember(sources, name)
    if (branch) copyMembers(branch)
  }
  return candidate
}

/** A writable copy of the same kind, with hidden members still hidden and computed ones not evaluated. */
function copyOf(source: object): Copy {
  const copy = Object.create(Object.getPrototypeOf(source))
  for (const key of Reflect.ownKeys(source)) {
    const member = Object.getOwnPropertyDescriptor(source, key) ?? {}
    const stored = 'value' in member
    if (stored && member.enumerable && !(key in copy)) copy[key] = member.value
    else
      Object.defineProperty(copy, key, { ...member, configurable: true, ...(stored && { writable: true }) })
  }
  return copy
}

/** Replaces a stored record by its copy and gives that; nothing for any other member. */
function copyMember(holder: Copy, key: string): Copy | undefined {
  const value: unknown = Object.getOwnPropertyDescriptor(holder, key)?.value
  if (!isMap(value)) return undefined
  const copy = copyOf(value)
  holder[key] = copy
  return copy
}

function copyMembers(holder: Copy): void {
  for (const key of Object.keys(holder)) copyMember(holder, key)
}

function put(holder: Copy, key: string, value: unknown): void {
  Object.defineProperty(holder, key, { value, enumerable: true, writable: true, configurable: true })
}
