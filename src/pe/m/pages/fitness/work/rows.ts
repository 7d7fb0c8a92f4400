import { twoDigits } from '../../../../../kit/text/two-digits.ts'
import type { FitnessProject } from '../opening/projects.ts'
import type { Pupil } from '../opening/pupils.ts'
import type { FitnessLap } from './work.ts'

/** A result that belongs to nobody yet. */
export function newRow(
  { k, unknown = false }: FitnessProject,
  { raw, text, source }: Pick<FitnessLap, 'raw' | 'text' | 'source'>,
): FitnessLap {
  return { project: k, raw, text, source, names: [], ids: [], assigned: false, needsReview: unknown, unknown }
}

export const typedRow = (project: FitnessProject, typed: string, raw: number): FitnessLap =>
  newRow(project, { raw, text: withUnit(typed, project), source: 'manual' })

/** The row as these students' own; without any, as nobody's. What was agreed for another student goes. */
export function givenTo(row: FitnessLap, pupils: readonly Pick<Pupil, 'key' | 'name'>[]): FitnessLap {
  const { retestOf: _, expectedRaw: __, ...result } = row
  return {
    ...result,
    names: pupils.map(({ name }) => name),
    ids: pupils.map(({ key }) => key),
    assigned: pupils.length > 0,
  }
}

/** The times of those who still have to run again, now that these students have a result. */
export const stillToRepeat = (rows: readonly FitnessLap[], results: object): FitnessLap[] =>
  rows.flatMap((row) => {
    const runners = row.ids.map((key, at) => ({ key, name: row.names[at] ?? '' }))
    const left = runners.filter(({ key }) => !Object.hasOwn(results, key))
    return left.length > 0 ? [givenTo(row, left)] : []
  })

export const replaced = (rows: readonly FitnessLap[], row: FitnessLap, by: FitnessLap): FitnessLap[] =>
  rows.map((one) => (one === row ? by : one))

export const withUnit = (value: string | number, { unit }: FitnessProject): string =>
  `${value} ${unit}`.trim()

/** The row's text without its unit. */
export const valueText = ({ text }: FitnessLap, { unit }: FitnessProject): string =>
  text.replace(unit, '').trim()

/** Minutes and whole seconds, as a stopwatch shows them. */
export function swClock(ms: number): string {
  const seconds = Math.floor(ms / 1000)
  return `${Math.floor(seconds / 60)}'${twoDigits(seconds % 60)}"`
}

/** A stored value as the teacher reads it. */
export function resultText(raw: number | string, project: FitnessProject): string {
  return project.clock && Number.isFinite(Number(raw)) ? swClock(Number(raw)) : withUnit(raw, project)
}

/** The labels of the row's students. */
export function ownersText({ ids }: FitnessLap, pupilOf: (key: string) => Pupil | undefined): string {
  const unknown = '身份待核对'
  return ids.map((key) => pupilOf(key)?.label ?? unknown).join('、') || unknown
}
