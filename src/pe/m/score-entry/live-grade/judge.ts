import { scoreByTable } from '../../../fitness/scoring/ladder-score.ts'

/** Rows of a result and the score that it reaches, as a page has them; unreadable rows are left out. */
export type ScoreTable = readonly unknown[]

export type GradeTone = 'good' | 'info' | 'warn' | 'bad' | 'neutral'

/** The lowest score of a grade. Lines are listed from the best one down. */
export interface GradeLine {
  min: number
  label: string
  tone: GradeTone
}

/** A result to reach, and how far it is away. */
export interface GradeTarget {
  target: number
  gap: number
}

export interface NextGrade extends GradeTarget {
  label: string
  tone: GradeTone
  /** Results of the table to pass on the way; 1 means: the very next. */
  steps: number
  /** The next score, where there are no grades. */
  score?: number
}

export interface LiveGradeJudgement {
  score: number
  raw: number | undefined
  lowerBetter: boolean
  label: string
  tone: GradeTone
  next: NextGrade | undefined
  full: boolean
  toFull?: GradeTarget
}

export interface JudgeInput {
  rows?: ScoreTable | undefined
  score: unknown
  raw?: unknown
  /** With lines a result has a grade; without, it has full marks or not. */
  lines?: readonly GradeLine[] | undefined
  maxScore?: unknown
}

/** The grades of one item in the national fitness standard. */
export const FITNESS_LINES: readonly GradeLine[] = [
  { min: 90, label: '优秀', tone: 'good' },
  { min: 80, label: '良好', tone: 'info' },
  { min: 60, label: '及格', tone: 'warn' },
  { min: Number.NEGATIVE_INFINITY, label: '不及格', tone: 'bad' },
]

/** Whether a smaller result is the better one, as in a run. */
export function isLowerBetter(table: ScoreTable | undefined): boolean {
  return ladderOf(table).lowerBetter
}

/** The score of a result in a table of the fitness standard; nothing without a table or a result. */
export function fitnessScore(table: ScoreTable | undefined, raw: unknown): number | undefined {
  const rows = stepsOf(table).map(({ result, score }) => [result, score] as const)
  return scoreByTable(rows, readNumber(raw))?.score
}

/** What a result is worth and what is missing to the next grade or score; nothing without a score. */
export function judge({ rows, score, raw, lines, maxScore }: JudgeInput): LiveGradeJudgement | undefined {
  const points = readNumber(score)
  if (points === undefined) return undefined
  const ladder = ladderOf(rows)
  const result = readNumber(raw)
  const top = ladder.steps.length ? topScore(ladder.steps) : readNumber(maxScore)
  const judgement = { score: points, raw: result, lowerBetter: ladder.lowerBetter }
  const towards = (goal: number) => (result === undefined ? undefined : gapTo(ladder, result, goal))
  const stepsTo = ({ target }: GradeTarget) =>
    result === undefined ? 0 : stepsBetween(ladder, result, target)

  if (lines?.length) {
    const line = lineOf(points, lines)
    const full = top !== undefined && points >= top
    const better = lines[lines.indexOf(line) - 1]
    const goal =
      better ?? (full || top === undefined ? undefined : { min: top, label: '满分', tone: 'good' as const })
    const gap = goal && towards(goal.min)
    const next = gap && { label: goal.label, tone: goal.tone, ...gap, steps: stepsTo(gap) }
    return { ...judgement, label: line.label, tone: line.tone, next, full }
  }

  const most = readNumber(maxScore) ?? top
  const full = most !== undefined && points >= most
  const tone = full ? 'good' : most && points >= most * 0.6 ? 'info' : 'warn'
  const plain = { ...judgement, label: full ? '满分' : '', tone, next: undefined, full } as const
  const higher = ladder.steps.map((step) => step.score).filter((step) => step > points)
  if (full || top === undefined || !higher.length) return plain

  const step = Math.min(...higher)
  const gap = towards(step)
  const toFull = towards(top)
  const last = step >= top
  const goal = last
    ? ({ label: '满分', tone: 'good', steps: 1 } as const)
    : ({ label: `${step} 分`, tone: 'info', steps: 2 } as const)
  return { ...plain, next: gap && { ...goal, ...gap, score: step }, ...(toFull && { toFull }) }
}

/** The line that a score stands on. */
export function lineOf(score: number, lines: readonly GradeLine[]): GradeLine {
  const line = lines.find(({ min }) => min <= score) ?? lines.at(-1)
  if (!line) throw new Error('There are no grade lines')
  return line
}

/** A finite number, also from text; nothing for everything else. */
export function readNumber(value: unknown): number | undefined {
  if (typeof value === 'string' && !value.trim()) return undefined
  const number = typeof value === 'number' || typeof value === 'string' ? Number(value) : Number.NaN
  return Number.isFinite(number) ? number : undefined
}

interface Step {
  result: number
  score: number
}

interface Ladder {
  steps: readonly Step[]
  lowerBetter: boolean
}

function stepsOf(table: ScoreTable | undefined): Step[] {
  return (table ?? []).flatMap((row) => {
    const [result, score] = Array.isArray(row) ? row.map(readNumber) : []
    return result === undefined || score === undefined ? [] : [{ result, score }]
  })
}

function ladderOf(table: ScoreTable | undefined): Ladder {
  const steps = stepsOf(table)
  const byResult = [...steps].sort((a, b) => a.result - b.result)
  const smallest = byResult[0]
  const largest = steps.find(({ result }) => result === byResult.at(-1)?.result)
  const lowerBetter = steps.length > 1 && !!smallest && !!largest && smallest.score > largest.score
  return { steps, lowerBetter }
}

function topScore(steps: readonly Step[]): number {
  return Math.max(...steps.map(({ score }) => score))
}

/** The easiest result that reaches a score, when this one falls short of it. */
function gapTo({ steps, lowerBetter }: Ladder, result: number, score: number): GradeTarget | undefined {
  const enough = steps.filter((step) => step.score >= score).map((step) => step.result)
  if (!enough.length) return undefined
  const target = lowerBetter ? Math.max(...enough) : Math.min(...enough)
  const gap = lowerBetter ? result - target : target - result
  return gap > 0 ? { target, gap } : undefined
}

function stepsBetween({ steps, lowerBetter }: Ladder, result: number, target: number): number {
  const passed = steps
    .map((step) => step.result)
    .filter((step) => (lowerBetter ? step < result && step >= target : step > result && step <= target))
  return new Set(passed).size
}
