/*
 * Defines a session's outline and turns it into text for sharing. Stored data of unknown shape
 * passes through the forms first, so the rest can rely on complete drills. The text takes its
 * headings from a library passed in, because a drill does not carry its own category.
 */
import * as v from 'valibot'
import { listOf } from '../../../../kit/plain-data.ts'
import { SPORT_LABELS, SPORTS, type SportKey } from '../../../catalogue/sports.ts'

/**
 * Only `key` is required. Other fields that are missing or of the wrong type get their fallback,
 * so a damaged drill stays listed.
 */
const drillForm = v.looseObject({
  key: v.string(),
  name: v.fallback(v.string(), ''),
  points: v.fallback(v.string(), ''),
  minutes: v.fallback(v.number(), 0),
  /** From 1 to 3. */
  intensity: v.fallback(v.number(), 1),
  /** How the team is arranged for it. */
  group: v.fallback(v.string(), ''),
})

/**
 * Items are left unchecked here, so that one bad drill does not cost the whole outline;
 * `readDrills` then drops it alone.
 */
const outlineForm = v.object({ sport: v.picklist(SPORTS), items: v.array(v.unknown()) })

export type Drill = v.InferOutput<typeof drillForm>

export type Library = readonly { category: string; drills: readonly Drill[] }[]

/** The drills of one session, as they were when they were added. */
export interface Outline {
  sport: SportKey
  items: readonly Drill[]
}

export const MOST_DRILLS = 20

export const NO_OUTLINE: Outline = { sport: 'basketball', items: [] }

export const readDrills = (stored: unknown): Drill[] =>
  listOf(stored).flatMap((item) => {
    const read = v.safeParse(drillForm, item)
    return read.success ? [read.output] : []
  })

export const readOutline = (stored: unknown): Outline =>
  v.is(outlineForm, stored) ? { sport: stored.sport, items: readDrills(stored.items) } : NO_OUTLINE

export const categoryOf = (library: Library, drill: Drill): string | undefined =>
  library.find(({ drills }) => drills.some(({ key }) => key === drill.key))?.category

/** `library` is that of the outline's sport, or empty. */
export function outlineText({ sport, items }: Outline, library: Library): string {
  const headingOf = (drill: Drill) => categoryOf(library, drill) ?? '训练内容'
  const lineOf = ({ name, minutes, points, group }: Drill) =>
    `· ${name}（${minutes}分钟）：${points}｜组织：${group}`
  const minutes = items.reduce((sum, drill) => sum + drill.minutes, 0)
  // A Set keeps the order of insertion, so headings follow the first drill of each. Drills under
  // one heading are gathered even if others stood between them.
  const blocks = [...new Set(items.map(headingOf))].map((heading) =>
    [`▎${heading}`, ...items.filter((drill) => headingOf(drill) === heading).map(lineOf)].join('\n'),
  )
  return [`【${SPORT_LABELS[sport]}训练提纲 · 共${items.length}项 · 约${minutes}分钟】`, ...blocks].join(
    '\n\n',
  )
}
