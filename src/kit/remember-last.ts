/** Reads a text once for as long as it stays the same: stored texts are asked for far more often than they change. */
export function rememberLast<T>(read: (text: string) => T): (text: string) => T {
  let last: { text: string; value: T } | undefined
  return (text) => {
    if (last?.text !== text) last = { text, value: read(text) }
    return last.value
  }
}

/** Makes a value once for as long as all that it was made from is the same. */
export function rememberWhile<T>(sources: () => readonly unknown[], make: () => T): () => T {
  let last: { sources: readonly unknown[]; value: T } | undefined
  return () => {
    const now = sources()
    if (!last || now.some((source, at) => source !== last?.sources[at]))
      last = { sources: now, value: make() }
    return last.value
  }
}
