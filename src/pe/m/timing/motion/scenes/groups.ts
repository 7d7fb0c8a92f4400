import { sumOf } from '../../../../../kit/numbers.ts'
import { copyOf } from '../parts.ts'
import { type Content, hop, type Makings, stillToGo } from './content.ts'
import { labelOf } from './label.ts'

const LARGEST_GROUP = 6
const MOST_MEMBERS = 180
const TOKEN_GAP = 0.52
const ROW_GAP = 1.25

/** Numbered groups of tokens, in up to three columns. */
export async function groupsContent({ three, options, model }: Makings): Promise<Content> {
  const groups = groupPlaces((options.groups ?? []).map(({ count }) => count))
  if (!groups) throw new Error('These groups cannot be drawn')
  const token = await model('token')
  const root = new three.Group()
  const tokens = new three.Group()
  for (const [index, { x, y, members }] of groups.entries()) {
    root.add(
      labelOf(three, String(index + 1))
        .translateX(x)
        .translateY(y + 0.47),
    )
    for (const across of members) tokens.add(copyOf(token).translateX(across).translateY(y))
  }
  return {
    root: root.add(tokens),
    arrange(_shown, entrance) {
      tokens.position.z = 0.45 * stillToGo(entrance) + 0.15 * hop(entrance)
    },
  }
}

/** The centre of each group and where its members stand across; nothing for counts that cannot be drawn. */
export function groupPlaces(
  counts: readonly number[],
): { x: number; y: number; members: number[] }[] | undefined {
  const fits = (count: number) => Number.isInteger(count) && count >= 1 && count <= LARGEST_GROUP
  const all = sumOf(counts)
  if (all === 0 || all > MOST_MEMBERS || !counts.every(fits)) return undefined

  const columns = Math.min(3, Math.ceil(Math.sqrt(counts.length)))
  const rows = Math.ceil(counts.length / columns)
  const columnGap = Math.max(2.1, Math.max(...counts) * TOKEN_GAP + 0.65)
  return counts.map((count, index) => {
    const x = fromMiddle(index % columns, columns) * columnGap
    const y = -fromMiddle(Math.floor(index / columns), rows) * ROW_GAP
    const members = Array.from({ length: count }, (_, member) => x + fromMiddle(member, count) * TOKEN_GAP)
    return { x, y, members }
  })
}

const fromMiddle = (place: number, places: number) => place - (places - 1) / 2
