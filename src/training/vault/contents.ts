export const MOST_BYTES = 4 * 1024 * 1024

/** Null removes the key. */
export type Changes = Readonly<Record<string, string | null>>

/** The vault's map. A change costs what the change weighs, however much is stored. */
export interface Contents {
  keys(): readonly string[]
  get(key: string): string | null
  /** All or nothing: fails when the map would outgrow the vault. False when everything was so already. */
  apply(changes: Changes): boolean
  json(): string
  /** The same in UTF-8. Only what has changed since the last call is encoded anew. */
  encoded(): Uint8Array<ArrayBuffer>
}

interface Entry {
  text: string
  /** Key and text in JSON, with a comma behind; missing while nobody has asked. */
  encoded?: Uint8Array
}

/** A map as it was stored, with the length of its JSON: a large vault is not weighed again when it opens. */
export interface Stored {
  texts: Readonly<Record<string, string>>
  bytes: number
}

const encoder = new TextEncoder()

export function createContents(stored?: Stored): Contents {
  const entries = new Map<string, Entry>(
    Object.entries(stored?.texts ?? {}).map(([key, text]) => [key, { text }]),
  )
  let keys: readonly string[] | undefined
  // The last entry's comma stands for the closing brace; the one byte is the opening brace.
  let bytes = stored && entries.size > 0 ? stored.bytes : 1

  const get = (key: string) => entries.get(key)?.text ?? null

  const encodedEntry = (key: string, entry: Entry) => (entry.encoded ??= encode(key, entry.text))

  function bytesUnder(key: string): number {
    const entry = entries.get(key)
    return entry ? encodedEntry(key, entry).length : 0
  }

  return {
    get,
    keys: () => (keys ??= [...entries.keys()]),
    apply(changes) {
      const steps = Object.entries(changes)
        .filter(([key, text]) => text !== get(key))
        .map(([key, text]) => ({
          key,
          entry: text === null ? undefined : { text, encoded: encode(key, text) },
        }))
      let next = bytes
      for (const { key, entry } of steps) next += (entry?.encoded.length ?? 0) - bytesUnder(key)
      if (next > MOST_BYTES) throw new Error('本机待处理资料已满，请先核对待确认提交')
      for (const { key, entry } of steps) {
        if (entry) entries.set(key, entry)
        else entries.delete(key)
      }
      bytes = next
      keys = undefined
      return steps.length > 0
    },
    json: () => JSON.stringify(Object.fromEntries([...entries].map(([key, { text }]) => [key, text]))),
    encoded() {
      if (entries.size === 0) return encoder.encode('{}')
      const parts = [...entries].map(([key, entry]) => encodedEntry(key, entry))
      const map = new Uint8Array(parts.reduce((sum, { length }) => sum + length, 1))
      map.set(encoder.encode('{'))
      let end = 1
      for (const part of parts) {
        map.set(part, end)
        end += part.length
      }
      map.set(encoder.encode('}'), end - 1)
      return map
    },
  }
}

const encode = (key: string, text: string) =>
  encoder.encode(`${JSON.stringify(key)}:${JSON.stringify(text)},`)
