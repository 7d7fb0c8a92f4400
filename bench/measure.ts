import type { Page } from 'playwright-core'
import type { Bench } from './bench.ts'

/** What a figure may be at most: in its own unit, as a multiple of its reference, or both. */
export interface Limit {
  value?: number | undefined
  times?: number | undefined
}

export interface Figure {
  /** The page, batch or work that was measured. */
  of: string
  what: string
  value: number
  unit: 'ms' | 'KB' | 'times'
  /** The same unit, measured in the same run. */
  reference?: number | undefined
  limit?: Limit | undefined
}

/** Drives pages of the built site as a person would. */
export interface PageMeasure {
  measure(bench: Bench): Promise<Figure[]>
}

/**
 * Runs code of the system in an empty page. What doesn't load in Node is imported inside `prepare`.
 * On a phone that holds a school year the reference is the same work on an empty phone.
 */
export interface CodeMeasure {
  of: string
  phone?: 'school year' | 'paired school year'
  limit?: Limit
  /** How long the page may stand still while the work runs, in milliseconds. */
  longestBlock?: number
  prepare(): Work | Promise<Work>
}

export interface Work {
  run(): unknown
  reference?(): unknown
}

export type Measure = PageMeasure | CodeMeasure

/** Times over the reference; nothing for figures that stand alone. */
export function ratio({ value, reference }: Figure): number | undefined {
  return reference === undefined ? undefined : value / reference
}

export function exceeds(figure: Figure): boolean {
  const { value = Number.POSITIVE_INFINITY, times = Number.POSITIVE_INFINITY } = figure.limit ?? {}
  return figure.value > value || (ratio(figure) ?? 0) > times
}

export function median(values: readonly number[]): number {
  const sorted = [...values].sort((a, b) => a - b)
  const middle = sorted[Math.floor(sorted.length / 2)]
  if (middle === undefined) throw new Error('Nothing was measured')
  return middle
}

const TYPICAL_ROUNDS = 9

/** The median of something that is done again and again on a page, with a rest before each time. */
export async function typical(
  tab: Page,
  restMs: number,
  once: () => Promise<number | undefined>,
): Promise<number> {
  const times: number[] = []
  for (let round = 0; round < TYPICAL_ROUNDS; round++) {
    await tab.waitForTimeout(restMs)
    times.push((await once()) ?? Number.NaN)
  }
  return median(times)
}

/** For single events, which other work on the machine lengthens at random: most of it misses a quarter of them. */
export function lowerQuartile(values: readonly number[]): number {
  const sorted = [...values].sort((a, b) => a - b)
  return sorted[Math.floor(sorted.length / 4)] ?? 0
}
