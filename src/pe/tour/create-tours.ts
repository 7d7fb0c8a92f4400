import type { Env } from '../../kit/env/env.ts'
import { placeChip, showChip } from './chip.ts'
import type { TourDefinition, TourTable } from './definition.ts'
import { runTour, type TourRun } from './run.ts'
import { createSeenRecord, KEY } from './seen-record.ts'
import { loadSheet } from './style-sheet.ts'

/** Pages that teachers pass all day long need no chip. */
const WITHOUT_CHIP = 'home'

export interface Tours {
  version: string
  KEY: string
  DEFS: TourTable
  /** Makes it the page's tour and plays it on the first visit. True when it plays. */
  show(key: string): boolean
  /** The same as `show`. */
  init(key: string): boolean
  /** Plays it whether it was seen or not. */
  start(key: string): boolean
  /** Makes it the page's tour, for the chip to play. False when there is none. */
  context(key: string): boolean
  /** Ends a running tour, which comes back on the next visit. */
  close(): void
  seen(key: string): boolean
  mark(key: string): void
  active(): boolean
  steps(key: string): TourDefinition | undefined
}

export function createTours(
  { clock, local }: Pick<Env, 'clock' | 'local'>,
  definitions: TourTable,
  sheetAddress: string,
): Tours {
  const record = createSeenRecord(local)
  let pageKey = ''
  let running: (TourRun & { key: string }) | undefined

  const steps = (key: string) => (Object.hasOwn(definitions, key) ? definitions[key] : undefined)
  const close = () => running?.end(false)
  const loadStyles = () =>
    loadSheet(sheetAddress, (loaded) => {
      if (loaded) running?.appear()
      else close()
    })

  function context(key: string): boolean {
    if (!steps(key)?.steps.length) return false
    if (running?.key !== key) close()
    pageKey = key
    loadStyles()
    if (key !== WITHOUT_CHIP) placeChip(() => start(pageKey))
    return true
  }

  function start(key: string): boolean {
    const definition = steps(key)
    if (!definition || !context(key)) return false
    close()
    const run = runTour(clock, definition, (seen) => {
      running = undefined
      if (seen) record.mark(key)
      showChip(true)
    })
    if (!run) return false
    running = { ...run, key }
    if (loadStyles()) run.appear()
    showChip(false)
    return true
  }

  const show = (key: string) => context(key) && !record.seen(key) && start(key)

  return {
    version: '3.0.0',
    KEY,
    DEFS: definitions,
    show,
    init: show,
    start,
    context,
    close,
    seen: record.seen,
    mark: record.mark,
    active: () => running !== undefined,
    steps,
  }
}
