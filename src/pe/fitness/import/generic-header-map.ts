import type { ItemKey } from '../items.ts'
import { strip } from '../sheets/cell-text.ts'
import type { Row } from '../sheets/reader.ts'
import {
  type HeaderMap,
  isBaseWord,
  type NamedColumn,
  resultKey,
  schemeOf,
  subHeadKey,
  type ValueKey,
} from './header-map.ts'
import { aliasOf, baseColumnOf, isSubHeadWord, normHeader } from './header-words.ts'

/** A header that opens a group of columns. */
interface Anchor {
  col: number
  header: string
  opens: ItemKey | 'total' | 'unknown'
}

interface SubHead {
  col: number
  word: string
}

const isPaired = (header: string) => ['成绩', '得分', '等级'].includes(header)
const TOTAL = /总评|^总分|^总等级$|^总得分$|^得分$|^等级$/

/** How far to the right of its item a "得分" or "等级" in the same row can stand. */
const PAIR_REACH = 2

/**
 * The columns of any school's layout. Each group of columns may or may not have sub-heads; with `anyTwo`
 * students begin two rows below the header.
 */
export function buildHeaderMapGeneric(
  rows: readonly Row[],
  headerRow: number,
): { colOf: HeaderMap; anyTwo: boolean } {
  const header = rows[headerRow] ?? []
  const below = Array.from(rows[headerRow + 1] ?? [], normHeader)
  const allSubHeads = below.flatMap((word, col) => (isSubHeadWord(word) ? [{ col, word }] : []))
  const colOf: HeaderMap = {}
  const anchors = readHeaderRow(header, colOf)
  const totals = anchors.filter(({ opens, header }) => opens === 'total' && !isPaired(header))
  // A lone "得分" is the total only where no other header says that it is, and first the one that stands behind it.
  const turnOf = ({ opens, header, col }: Anchor) => {
    if (opens !== 'total' || !isPaired(header)) return 0
    return totals.some((total) => total.col < col && col - total.col <= PAIR_REACH) ? 1 : 2
  }
  const groups = anchors.map((anchor, i) => {
    const end = anchors[i + 1]?.col ?? header.length
    const subHeads = allSubHeads.filter(({ col }) => col >= anchor.col && col < end)
    return { anchor, subHeads, turn: turnOf(anchor) }
  })

  let anyTwo = false
  for (const { anchor, subHeads } of groups.sort((one, other) => one.turn - other.turn)) {
    const { opens, col } = anchor
    if (opens === 'total') anyTwo = mapTotal(colOf, anchor, subHeads) || anyTwo
    else if (opens === 'unknown') anyTwo ||= subHeads.length > 0
    else if (subHeads.length === 0) colOf[resultKey(opens)] ??= col
    else {
      mapItem(colOf, opens, { col, word: below[col] ?? '' }, subHeads)
      anyTwo = true
    }
  }
  const unmapped = unmappedHeaders(header, colOf, anchors)
  if (unmapped.length > 0) colOf.__unmappedCols = unmapped
  return { colOf, anyTwo }
}

/** The headers whose column is lost. An item's own column may be empty: its results can stand to the right. */
function unmappedHeaders(row: Row, colOf: HeaderMap, anchors: readonly Anchor[]): NamedColumn[] {
  const found = Object.entries(colOf).map(([key, col]) => ({ key, col: Number(col) }))
  const isFound = (header: string, col: number) => {
    const item = `${aliasOf(header)}.`
    return found.some((each) => each.col === col || (each.col > col && each.key.startsWith(item)))
  }
  const goesWithUnknown = (header: string, col: number) =>
    isPaired(normHeader(header)) && anchors.filter((each) => each.col <= col).at(-1)?.opens === 'unknown'
  return Array.from(row, strip)
    .map((header, col) => ({ col, header }))
    .filter(({ header }) => header !== '' && !isBaseWord(header))
    .filter(({ header, col }) => !isFound(header, col) && !goesWithUnknown(header, col))
}

/** Maps the base columns and those that stand beside their item, and gives the groups that are left. */
function readHeaderRow(row: Row, colOf: HeaderMap): Anchor[] {
  const anchors: Anchor[] = []
  const headers = Array.from(row, normHeader)
  const besideItems = wordsBesideItems(row)
  // What stands behind several items, as a unit or a date does, is none itself.
  const isAside = ({ header, opens }: Anchor) =>
    opens === 'unknown' && headers.indexOf(header) !== headers.lastIndexOf(header)
  const ownerOf = (header: string, col: number) => {
    const near = anchors.filter((each) => col - each.col <= PAIR_REACH).reverse()
    const { opens = 'total' } = near.find((each) => !isAside(each)) ?? near[0] ?? {}
    if (opens !== 'unknown') return opens
    // Where the items have scores an unknown one has them too, but in 总分 名次 等级 the grade is the total's.
    return besideItems.has(header) && !near.some((each) => each.opens === 'total') ? opens : 'total'
  }

  for (const [col, header] of headers.entries()) {
    const item = aliasOf(row[col])
    const base = baseColumnOf(header, colOf)
    const owner = isPaired(header) ? ownerOf(header, col) : 'total'
    if (item) anchors.push({ col, header, opens: item })
    else if (base) colOf[base] ??= col
    else if (owner === 'unknown') continue
    else if (owner !== 'total') take(colOf, ownKey(colOf, owner, header), col)
    else if (TOTAL.test(header)) anchors.push({ col, header, opens: 'total' })
    else if (header !== '' && !isPaired(header) && !isBaseWord(header)) {
      anchors.push({ col, header, opens: 'unknown' })
    }
  }
  return anchors
}

/** The words that stand right behind known items. */
function wordsBesideItems(row: Row): ReadonlySet<string> {
  const words = new Set<string>()
  let reach = -1
  for (const [col, cell] of row.entries()) {
    const header = normHeader(cell)
    if (isPaired(header)) {
      if (col <= reach) words.add(header)
    } else if (header !== '') reach = aliasOf(cell) ? col + PAIR_REACH : -1
  }
  return words
}

function mapItem(colOf: HeaderMap, item: ItemKey, own: SubHead, subHeads: readonly SubHead[]): void {
  take(colOf, ownKey(colOf, item, own.word || '成绩'), own.col)
  for (const { col, word } of subHeads) {
    const key = col === own.col ? null : subHeadKey(colOf, item, word)
    if (word === '成绩') take(colOf, key, col)
    else if (key) colOf[key] = col
  }
}

/** Whether the total has sub-heads. */
function mapTotal(colOf: HeaderMap, { col, header }: Anchor, subHeads: readonly SubHead[]): boolean {
  const scheme = schemeOf(header)
  const lastOf = (...words: string[]) => subHeads.filter(({ word }) => words.includes(word)).at(-1)
  const score = lastOf('总分', '得分')
  const grade = lastOf('等级')
  if (score) colOf[`total.${scheme}.score`] ??= score.col
  if (grade) colOf[`total.${scheme}.grade`] ??= grade.col
  if (score || grade) return true
  if (/^总分|^总?得分$/.test(header)) colOf[`total.${scheme}.score`] ??= col
  else if (/^总?等级$/.test(header)) colOf['total.single.grade'] ??= col
  return false
}

function ownKey(colOf: HeaderMap, item: ItemKey, word: string): ValueKey | null {
  return word === '成绩' ? resultKey(item) : subHeadKey(colOf, item, word)
}

function take(colOf: HeaderMap, key: ValueKey | null, col: number): void {
  if (key) colOf[key] ??= col
}
