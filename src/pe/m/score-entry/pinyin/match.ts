import { isHan, type PinyinKeys } from './keys.ts'

/** A student as the matcher sees one; rows with the same `refKey` are the same student. */
export interface NamedRow {
  name: string
  refKey: string
}

export type MatchWay = '全名' | '同音' | '包含' | '首字母' | '拼音前缀' | '近音'

export interface PinyinMatch<Row extends NamedRow = NamedRow> {
  student: Row
  score: number
  way: MatchWay
}

type Hit = Pick<PinyinMatch, 'score' | 'way'>

const SAME_NAME: Hit = { score: 100, way: '全名' }
const SAME_SOUND: Hit = { score: 90, way: '同音' }
const CONTAINED: Hit = { score: 88, way: '包含' }
const INITIALS: Hit = { score: 70, way: '首字母' }
const PREFIX: Hit = { score: 62, way: '拼音前缀' }
const NEAR_SOUND: Hit = { score: 52, way: '近音' }

/** The students that a typed or dictated text may mean, each once, best first. */
export function matchNames<Row extends NamedRow>(
  text: string,
  rows: readonly Row[],
  keysOf: (name: string) => PinyinKeys,
): PinyinMatch<Row>[] {
  // A plain record, because equal scores are listed in its order: keys that are numbers first, ascending.
  const best: Record<string, PinyinMatch<Row>> = Object.create(null)
  for (const token of tokenize(text)) {
    // Figures alone name nobody, and their empty pinyin would be the beginning of every name.
    if (!/\p{L}/u.test(token)) continue
    const tokenKeys = keysOf(token)
    for (const row of rows) {
      const hit = compare(token, tokenKeys, row.name, keysOf)
      if (hit && hit.score > (best[row.refKey]?.score ?? 0)) best[row.refKey] = { student: row, ...hit }
    }
  }
  return Object.values(best).sort((a, b) => b.score - a.score)
}

/** The names in a text: what separators part, or the likely cuts of a run that was dictated without a pause. */
export function tokenize(text: string): string[] {
  const whole = text.trim()
  if (!whole) return []
  const pieces = whole.split(/[\s,，、;；]+/).filter(Boolean)
  if (pieces.length > 1) return pieces
  if (whole.length > 3 && [...whole].every(isHan)) return [whole, ...cuts(whole, 3), ...cuts(whole, 2)]
  return [whole]
}

function cuts(run: string, size: number): string[] {
  return Array.from({ length: Math.floor(run.length / size) }, (_, at) =>
    run.slice(at * size, (at + 1) * size),
  )
}

function compare(
  token: string,
  tokenKeys: PinyinKeys,
  name: string,
  keysOf: (name: string) => PinyinKeys,
): Hit | undefined {
  if (name === token) return SAME_NAME
  if (token.length >= 2 && name.includes(token)) return CONTAINED
  if (!tokenKeys.full.length) return undefined
  const { full, initials } = keysOf(name)
  for (const sound of full) {
    for (const spoken of tokenKeys.full) {
      if (!sound || !spoken) continue
      if (sound === spoken) return SAME_SOUND
      if (initials === spoken && token.length <= 4) return INITIALS
      if (initials === tokenKeys.initials && initials.length >= 2) return INITIALS
      if (token.length >= 3 && sound.startsWith(spoken)) return PREFIX
      if (oneEditApart(sound, spoken)) return NEAR_SOUND
    }
  }
  return undefined
}

/** Whether one letter more, less or different makes one text the other. */
function oneEditApart(a: string, b: string): boolean {
  const longer = a.length >= b.length ? a : b
  const shorter = longer === a ? b : a
  if (longer.length - shorter.length > 1) return false
  let same = 0
  while (same < shorter.length && longer[same] === shorter[same]) same++
  return longer.slice(same + 1) === shorter.slice(longer.length > shorter.length ? same : same + 1)
}
