export interface QuizQuestion {
  q: string
  /** Shown in this order. */
  opts: readonly string[]
  /** The place of the right option, from 0. */
  a: number
  /** 1 to 4. */
  level: number
  /** `rule`, `data`, `history`, `knowledge`, `tactic` or `skill`. */
  kind: string
  explain?: string
  explanation?: string
}

/** The questions of each category, in the order in which categories are offered. */
export type QuizBank = Readonly<Record<string, readonly QuizQuestion[]>>

/** Whether the question can be put and judged. */
export function isUsable({ q, opts, a }: QuizQuestion): boolean {
  return Boolean(q) && Array.isArray(opts) && opts.length >= 2 && Number.isInteger(a) && a in opts
}
