/** Toneless readings of each Han character, the usual one first; ü is written v. */
export type PinyinTable = Readonly<Record<string, readonly string[]>>

/** What a name sounds like. Empty when one of its characters is not in the table. */
export interface PinyinKeys {
  /** The whole name in Latin letters, once for each way to read it. */
  readonly full: readonly string[]
  readonly initials: string
}

export const NO_KEYS: PinyinKeys = { full: [], initials: '' }

/** Names of several characters with several readings each must not multiply the work. */
const MOST_READINGS = 8

export function pinyinKeys(table: PinyinTable, name: string): PinyinKeys {
  let full = ['']
  let initials = ''
  const append = (letters: string) => {
    for (const at of full.keys()) full[at] += letters
  }
  for (const character of name) {
    if (isLatin(character)) {
      append(character.toLowerCase())
      initials += character.toLowerCase()
    } else if (isHan(character)) {
      const readings = table[character]
      const [usual, ...others] = readings ?? []
      if (!readings || !usual) return NO_KEYS
      if (others.length)
        full = full.flatMap((start) => readings.map((reading) => start + reading)).slice(0, MOST_READINGS)
      else append(usual)
      initials += usual.charAt(0)
    }
  }
  return { full, initials }
}

/** Works out each name once: pages hand in fresh rows of the same students with every key press. */
export function pinyinIndex(table: PinyinTable): (name: string) => PinyinKeys {
  const known = new Map<string, PinyinKeys>()
  return (name) => {
    let keys = known.get(name)
    if (!keys) {
      keys = pinyinKeys(table, name)
      known.set(name, keys)
    }
    return keys
  }
}

export function isHan(character: string): boolean {
  return character >= '\u4e00' && character <= '\u9fa5'
}

function isLatin(character: string): boolean {
  return (character >= 'a' && character <= 'z') || (character >= 'A' && character <= 'Z')
}
