import { entryOf, setEntry } from '../../../kit/plain-data.ts'
import type { Capabilities } from '../record.ts'
import { plainNumber } from '../scoring/numbers.ts'
import type { ScoredProject } from './tally.ts'

/** The axes of the ability chart, in their order. */
export const CAPABILITIES = [
  'endurance',
  'speed',
  'strength',
  'power',
  'flexibility',
  'coordination',
  'body',
  'progress',
] as const

const EMPTY_CHART: Readonly<Capabilities> = Object.fromEntries(CAPABILITIES.map((axis) => [axis, null]))

/** Each axis as a percentage. A further project of an axis is averaged with all earlier ones together. */
export function abilitiesOf(scored: readonly ScoredProject[]): Capabilities {
  const abilities = { ...EMPTY_CHART }
  for (const { project, score } of scored) {
    if (score === null || !project.capability) continue
    const fullScore = plainNumber(project.max_score)
    if (!fullScore) continue
    const percent = Math.round((score / fullScore) * 100)
    const earlier = entryOf(abilities, project.capability)
    setEntry(abilities, project.capability, earlier == null ? percent : Math.round((earlier + percent) / 2))
  }
  return abilities
}

/** Only what the chart has an axis for. */
export function chartOf(abilities: Capabilities): Capabilities {
  const chart = { ...EMPTY_CHART }
  for (const axis of CAPABILITIES) chart[axis] = abilities[axis] ?? null
  return chart
}
