import { fieldsOf, textOf } from '../../../../kit/plain-data.ts'
import type { ScoreThresholds } from '../../../catalogue/scores.ts'
import { EVENT_LABELS, EVENT_SPORT, EventOrder, SPORT_LABELS } from '../../../catalogue/sports.ts'
import { getSubEvents, type SubEvent } from '../../../catalogue/sub-events.ts'

export interface LineTexts {
  excellent: string
  pass: string
}

/** The two lines of each item, as typed. */
export type LineDraft = Readonly<Record<string, LineTexts>>

export interface LineBlock {
  title: string
  items: SubEvent[]
  keeperItems: SubEvent[]
}

export function draftOf(thresholds: ScoreThresholds): LineDraft {
  return Object.fromEntries(
    Object.entries(thresholds).map(([key, lines]) => {
      const { excellent, pass } = fieldsOf(lines)
      return [key, { excellent: textOf(excellent), pass: textOf(pass) }]
    }),
  )
}

/** One line alone stands for both, and an item without either has none. Fails when any is no number from 0 up. */
export function thresholdsOf(draft: LineDraft): ScoreThresholds {
  const entries = Object.entries(draft).flatMap(([key, texts]) => {
    const [excellent, pass] = [texts.excellent.trim(), texts.pass.trim()]
    if (!excellent && !pass) return []
    return [[key, { excellent: lineOf(excellent || pass), pass: lineOf(pass || excellent) }] as const]
  })
  return Object.fromEntries(entries)
}

/** Every item once, under the first event that has it. */
export function lineBlocks(): LineBlock[] {
  const listed = new Set<string>()
  return EventOrder.flatMap((event) => {
    const items = getSubEvents(event).filter(({ key }) => !listed.has(key))
    for (const { key } of items) listed.add(key)
    if (items.length === 0) return []
    return {
      title: [...new Set([SPORT_LABELS[EVENT_SPORT[event]], EVENT_LABELS[event]])].join(' · '),
      items: items.filter(({ slot }) => slot !== 'gk'),
      keeperItems: items.filter(({ slot }) => slot === 'gk'),
    }
  })
}

function lineOf(text: string): number {
  const line = Number(text)
  if (!Number.isFinite(line) || line < 0) throw new Error('达标线需填写非负数，留空表示不设置')
  return line
}
