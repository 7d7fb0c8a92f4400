import type { ScoreInputSpec } from '../../../score-entry/input/mount.ts'
import { durationSeconds } from '../../../score-entry/input/text.ts'
import type { FitnessProject } from '../opening/projects.ts'
import { withUnit } from '../work/rows.ts'

const MARKED_TIME = /^(\d+)\s*[:：'′分]\s*(\d{1,2}(?:\.\d{1,2})?)\s*["″秒]?$/
const PLAIN_TIME = /^(\d+)(?:\.(\d{0,2}))?$/
/** By the number of decimals. */
const NUMBER_FORMS = [/^\d+$/, /^-?\d+(\.\d?)?$/, /^\d+(\.\d{1,2})?$/]

const mayBeNegative = ({ k }: FitnessProject) => k === 'sit_and_reach_cm'

/** The stored value of a typed result; nothing for a text that is none. Nobody runs in no time. */
export function manualRawValue(typed: string, project: FitnessProject): number | undefined {
  const text = typed.trim()
  const value = project.clock ? readTime(text) : readMeasure(text, project)
  return value === undefined || !Number.isFinite(value) || (project.timing && value <= 0) ? undefined : value
}

/** What the page reads in the text, in words; empty when nothing. */
export function previewOf(typed: string, project: FitnessProject): string {
  const value = manualRawValue(typed, project)
  if (value === undefined) return ''
  return project.clock ? durationSeconds(value / 1000) : withUnit(typed.trim(), project)
}

export function keysFor(project: FitnessProject): ScoreInputSpec {
  const { dec = 2, clock = false, timing, unit, name } = project
  const placeholder = clock ? '分秒，如 3:38' : timing ? '秒数，如 8.05' : `成绩（${unit || name}）`
  return { precision: dec, minuteSeconds: clock, negative: mayBeNegative(project), placeholder }
}

function readMeasure(text: string, project: FitnessProject): number | undefined {
  const isRight = NUMBER_FORMS[project.dec ?? 2]?.test(text) && (Number(text) >= 0 || mayBeNegative(project))
  return isRight ? Number(text) : undefined
}

/** In milliseconds. 4 is four minutes, 218 as many seconds, 3.4 three minutes and forty seconds. */
function readTime(text: string): number | undefined {
  const marked = MARKED_TIME.exec(text)
  if (marked) return timeOf(Number(marked[1]), Number(marked[2]))
  const [, digits, decimals] = PLAIN_TIME.exec(text) ?? []
  if (digits === undefined) return undefined
  const whole = Number(digits)
  if (decimals !== undefined) {
    return whole >= 60 ? Math.round(Number(text) * 1000) : timeOf(whole, Number(decimals.padEnd(2, '0')))
  }
  if (whole >= 60_000) return whole
  return whole >= 10 ? whole * 1000 : timeOf(whole, 0)
}

const timeOf = (minutes: number, seconds: number) =>
  seconds < 60 ? Math.round((minutes * 60 + seconds) * 1000) : undefined
