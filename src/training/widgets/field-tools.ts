/*
 * Decides which measuring tools are offered for a training item. Each tool in the table carries
 * its own `fits` test, and `fieldToolsFor` keeps those that pass, so an item may get several tools
 * or none.
 */
import type { IconName } from '../../kit/ui/icon-names.ts'

export interface FieldTool {
  id: 'shotchart' | 'stopwatch' | 'counter' | 'interval'
  label: string
  icon: IconName
}

interface Item {
  sport: string
  /** The sub-event's key. */
  event: string
  inputType: string | undefined
}

/**
 * The order here is the order of the offer. A `three_jump` item of type `count` gets the counter
 * first, then the interval timer.
 */
const TOOLS: readonly (FieldTool & { fits(item: Item): boolean })[] = [
  {
    id: 'shotchart',
    label: '投篮热区',
    icon: 'sports_basketball',
    // The pattern may match anywhere in the key, and takes both `free_throw` and `freethrow`.
    fits: ({ sport, event }) => sport === 'basketball' && /shoot|layup|free_?throw/.test(event),
  },
  { id: 'stopwatch', label: '秒表计时', icon: 'timer', fits: ({ inputType }) => inputType === 'time' },
  { id: 'counter', label: '次数计数', icon: 'plus_one', fits: ({ inputType }) => inputType === 'count' },
  {
    id: 'interval',
    label: '间歇计时',
    icon: 'hourglass_bottom',
    fits: ({ sport, event, inputType }) =>
      (sport === 'three_jump' && inputType === 'count') || /yoyo|run_12min/.test(event),
  },
]

/** The tools that help to measure this item, in the order in which they are offered. */
export const fieldToolsFor = (item: Item): FieldTool[] => TOOLS.filter(({ fits }) => fits(item))
