import type { Env } from '../../../../../kit/env/env.ts'
import { inSteps } from '../../../../../kit/time/in-steps.ts'

/** What is stored under one prefix, known without asking the storage again: a school year has thousands of keys. */
export interface StoredTexts {
  /** Grows with each change, of this page or of another one. */
  version(): number
  /** Reads all there is in short steps, between which the page can draw. */
  load(): Promise<void>
  /** All that is stored; what has not been read by now is read at once. */
  ids(): Iterable<string>
  get(id: string): string | undefined
  /** Asks the storage itself: for whoever is about to send, change or delete. */
  readNow(id: string): string | null
  set(id: string, text: string): void
  remove(id: string): void
}

/** `noticed` hears each text as it is found, changed or removed. */
export function createStoredTexts(
  env: Pick<Env, 'local' | 'page' | 'clock'>,
  prefix: string,
  noticed: (id: string, text: string | null) => void,
): StoredTexts {
  const texts = new Map<string, string>()
  /** Found in the storage and not read yet; nothing before anybody has looked. */
  let unread: Set<string> | undefined
  let version = 0

  const note = (id: string, text: string | null, isNews = true) => {
    unread?.delete(id)
    if (text === null ? !texts.delete(id) : texts.get(id) === text) return
    if (text !== null) texts.set(id, text)
    if (isNews) version += 1
    noticed(id, text)
  }

  const toRead = () => {
    const own = () => keysOf(env).filter((key) => key.startsWith(prefix))
    unread ??= new Set(own().map((key) => key.slice(prefix.length)))
    return unread
  }
  const readFirst = (id: string) => {
    if (unread?.has(id)) note(id, env.local.get(prefix + id), false)
  }

  const forget = () => {
    unread = undefined
    version += 1
    for (const id of [...texts.keys()]) note(id, null)
  }

  env.local.onChange(({ key, text }) => {
    if (key === null) forget()
    else if (key.startsWith(prefix)) note(key.slice(prefix.length), text)
  })
  // A page in the back-forward cache hears nothing of what others write.
  env.page.on('pageshow', ({ restored }) => {
    if (restored) forget()
  })

  const readNow = (id: string) => {
    const text = env.local.get(prefix + id)
    note(id, text)
    return text
  }
  return {
    version: () => version,
    async load() {
      while (toRead().size > 0) await inSteps(env.clock, [...toRead()], readFirst)
    },
    ids() {
      for (const id of toRead()) readFirst(id)
      return texts.keys()
    },
    get(id) {
      if (toRead().has(id)) readFirst(id)
      return texts.get(id)
    },
    readNow,
    set(id, text) {
      env.local.set(prefix + id, text)
      note(id, text)
    },
    remove(id) {
      env.local.remove(prefix + id)
      note(id, null)
    },
  }
}

function keysOf(env: Pick<Env, 'local'>): string[] {
  try {
    return env.local.keys()
  } catch {
    return []
  }
}
