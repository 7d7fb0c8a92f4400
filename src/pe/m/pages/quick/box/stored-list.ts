import { type ReadonlySignal, signal } from '@preact/signals'
import type { SharedStore } from '../../../../../kit/env/env.ts'
import { type Fields, mapsIn, parseJson } from '../../../../../kit/plain-data.ts'
import { filterScoped, scopedKey, tagScoped } from '../../../../quick-command/scopes.ts'
import type { BoxScope } from './scope.ts'

const MOST_ADOPTED = 100

/** Entries of one teacher, school and computer, oldest first. Other tabs write them too, so each change reads first. */
export interface StoredList<Entry> {
  /** As they were last read. */
  readonly entries: ReadonlySignal<readonly Entry[]>
  read(): readonly Entry[]
  find(id: string): Entry | undefined
  /** True once the change is stored and read back; so for `amend` and `remove`. */
  change(edit: (entries: readonly Entry[]) => readonly Entry[]): boolean
  amend(id: string, members: Partial<Entry>): boolean
  remove(id: string): boolean
}

/** `isWhole` tells an entry that can be shown from a damaged one. */
export function openStoredList<Entry extends { id: string }>(
  local: SharedStore,
  { tag, anonymous }: Pick<BoxScope, 'tag' | 'anonymous'>,
  base: string,
  isWhole: (entry: Fields) => boolean,
): StoredList<Entry> {
  const key = scopedKey(base, tag)
  const whole = (stored: readonly Fields[]) =>
    stored.filter((entry) => typeof entry['id'] === 'string' && isWhole(entry)) as unknown as Entry[]
  const entries = signal<readonly Entry[]>([])

  const read = () => {
    entries.value = whole(filterScoped(storedMaps(local.get(key)), tag))
    return entries.peek()
  }
  const change: StoredList<Entry>['change'] = (edit) => {
    try {
      const next = edit(read())
      const text = JSON.stringify(tagScoped(next, tag))
      local.withRoom(() => local.set(key, text))
      if (local.get(key) !== text) return false
      entries.value = next
      return true
    } catch {
      return false
    }
  }
  /** Entries from before the lists had scopes. In the app they could be any teacher's, and stay where they are. */
  const adoptUnscoped = () => {
    const text = local.get(base)
    if (text === null) return
    const earlier = whole(storedMaps(text))
    if (change((own) => [...own, ...earlier].slice(-MOST_ADOPTED))) local.remove(base)
  }

  if (anonymous) adoptUnscoped()
  read()
  return {
    entries,
    read,
    change,
    find: (id) => read().find((entry) => entry.id === id),
    amend: (id, members) =>
      change((all) => all.map((entry) => (entry.id === id ? { ...entry, ...members } : entry))),
    remove: (id) => change((all) => all.filter((entry) => entry.id !== id)),
  }
}

function storedMaps(text: string | null): Fields[] {
  return mapsIn(parseJson(text))
}
