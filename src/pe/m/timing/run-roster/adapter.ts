import type { RunRosterLap } from './rules.ts'

/**
 * How a page lends its heat to the roster. The roster says which time is whose; the page keeps the times,
 * scores and sends them. It is asked anew on each drawing, and may change its members meanwhile.
 */
export interface RunRosterAdapter {
  rows(): readonly RunRosterLap[]
  students(): readonly RunRosterStudent[]
  /** Keeps the binding before it answers. False: refused, and the page says why. */
  assign(lap: number, key: string): boolean
  unassign(lap: number): boolean
  /** What the time is worth; `low` marks a score that is not enough. */
  score?(lap: number, key: string): { text: string; low: boolean } | null | undefined
  /** Why nothing may change now; empty when it may. */
  busy?(): string
  /** Opens what else the page can do for the student. */
  more?(key: string): void
  /** The page's own groups. */
  group?: RunRosterGroups
  /** Lets the roster form groups by number; the page only keeps the choice. */
  localGroup?: {
    get(): Partial<GroupChoice> | null | undefined
    save(choice: GroupChoice): boolean
    /** The heat's clock has not ended yet. */
    isTiming?(): boolean
  }
  /** Lets the roster draw the list of times with what can be done to each. */
  rowsList?: {
    remove(lap: number): void
    /** Exchanges the students of this time and the next. */
    swap(lap: number): void
    clear(lap: number): void
    /** Adds a time that was typed; false when the text is none. */
    insert?(text: string): boolean
  }
  clearRound?: {
    /** How many times of the heat have not been sent yet. */
    count(): number
    /** Whether they are gone, and that is saved. Otherwise the page says why. */
    run(): boolean
  }
  unit?: '秒' | '分.秒' | (string & {})
  /** What to do once every time has its student. */
  doneHint?: string
  submit?: { label(): string; run(): void }
}

export interface RunRosterStudent {
  key: string
  number?: string
  name: string
  /** Why the student takes no part. */
  off?: string
  /** Where the result is that has already left the phone. */
  sent?: string
  /** An earlier result that may be done again. */
  done?: string
  note?: string
}

/** The whole class together, or in groups of `size`. */
export interface GroupChoice {
  mode: 'all' | 'grp'
  size: number
  index: number
}

export interface RunRosterGroup extends GroupChoice {
  count: number
}

export interface RunRosterGroups {
  get(): RunRosterGroup
  /** False: refused, and the page says why. */
  set(change: Partial<GroupChoice>): boolean
  sizes?: readonly number[]
}
