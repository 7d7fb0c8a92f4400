import type { Env } from '../../../../kit/env/env.ts'

/** What is stored under one prefix, known without asking the storage again: a school year has thousands of keys. */
export interface StoredTexts {
  /** Grows with each change, of this page or of another one. */
  version(): number
  ids(): Iterable<string>
  get(id: string): string | undefined
  /** Asks the storage itself: for whoever is about to send, change or delete. */
  readNow(id: string): string | null
  set(id: string, text: string): void
  remove(id: string): void
}

/** `noticed` hears each text as it is found, changed or removed. */
export function createStoredTexts(
  env: Pick<Env, 'local' | 'page'>,
  prefix: string,
  noticed: (id: string, text: string | null) => void,
): StoredTexts {
  let texts: Map<string, string> | undefined
  let version = 0

  const note = (id: string, text: string | null) => {
    if (text === null ? !texts?.delete(id) : texts?.get(id) === text) return
    if (text !== null) texts?.set(id, text)
    version += 1
    noticed(id, text)
  }

  const known = () => {
    if (texts) return texts
    texts = new Map()
    for (const key of safeKeys(env)) {
      if (key.startsWith(prefix)) note(key.slice(prefix.length), env.local.get(key))
    }
    return texts
  }

  const forget = () => {
    for (const id of [...(texts?.keys() ?? [])]) note(id, null)
    texts = undefined
  }

  env.local.onChange(({ key, text }) => {
    if (key === null) forget()
    else if (texts && key.startsWith(prefix)) note(key.slice(prefix.length), text)
  })
  // A page in the back-forward cache hears nothing of what others write.
  env.page.on('pageshow', ({ restored }) => {
    if (restored) forget()
  })

  return {
    version() {
      known()
      return version
    },
    ids: () => known().keys(),
    get: (id) => known().get(id),
    readNow(id) {
      const text = env.local.get(prefix + id)
      if (texts) note(id, text)
      return text
    },
    set(id, text) {
      env.local.set(prefix + id, text)
      if (texts) note(id, text)
    },
    remove(id) {
      env.local.remove(prefix + id)
      if (texts) note(id, null)
    },
  }
}

function safeKeys(env: Pick<Env, 'local'>): string[] {
  try {
    return env.local.keys()
  } catch {
    return []
  }
}
