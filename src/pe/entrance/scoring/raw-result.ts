import { listOf, textOf } from '../../../kit/plain-data.ts'
import { toHundredth } from '../../fitness/rounding.ts'
import type { EntranceProject } from '../standard.ts'
import { halfWidth, numText, plainNumber } from './numbers.ts'

/** As much of a project as it takes to read and check a result. */
export type MeasuredProject = Partial<
  Pick<EntranceProject, 'unit' | 'thresholds' | 'manual_only' | 'max_score'>
>

const LONGEST_TIME_S = 3600
const CLOCK_FORM = /^(\d+)\s*[分:'′’]\s*(\d+(?:\.\d+)?)\s*[秒"″”]?$/
const BARE_NUMBER = /^(\d+)(?:\.(\d*))?$/

/** A raw result as a number in the project's unit; times may be written as "3:38" or "3分38秒". */
export function rawNumber(project: MeasuredProject | null | undefined, value: unknown): number | null {
  const clock = isTimed(project) && typeof value === 'string' ? CLOCK_FORM.exec(value.trim()) : null
  return clock ? Number(clock[1]) * 60 + Number(clock[2]) : numText(value)
}

/** Whether the project's results are seconds. */
export function isTimed(project: MeasuredProject | null | undefined): project is MeasuredProject {
  return project?.unit === '秒'
}

/** Whether results may lie below zero, as in sit-and-reach. */
export function goesBelowZero(project: MeasuredProject | null | undefined): boolean {
  return project?.thresholds?.some(([raw]) => raw < 0) ?? false
}

/** Whether the project is timed and its whole ladder lies below one minute. */
export function subMinuteProject(project: MeasuredProject | null | undefined): boolean {
  if (!isTimed(project)) return false
  const times = timesToReach(project)
  return times.length > 0 && times.every((time) => time < 60)
}

/** Whether the project is timed and its ladder reaches one minute. */
export function longRunProject(project: MeasuredProject | null | undefined): boolean {
  return isTimed(project) && !project.manual_only && timesToReach(project).some((time) => time >= 60)
}

/**
 * The seconds that a bare number means when it is typed for a long run: "4" is 240, "3.38" and "218" are 218.
 * Null rejects the entry; undefined leaves the reading to the caller. Never for values that are already stored.
 */
export function longRunSeconds(
  project: MeasuredProject | null | undefined,
  value: unknown,
): number | null | undefined {
  if (value == null || !project || !longRunProject(project)) return undefined
  const text = typeof value === 'number' ? typedForm(value) : halfWidth(textOf(value).trim())
  if (text === null) return null
  const match = BARE_NUMBER.exec(text)
  if (!match) return undefined

  const whole = Number(match[1])
  const fraction = match[2]
  if (fraction === undefined) return whole < 10 ? whole * 60 : whole
  // On a ladder around one minute, "47.3" is a good time and not 47 minutes.
  if (whole >= 60 || validRaw(project, text)) return Number(text)
  const seconds = Number(fraction.padEnd(2, '0'))
  return fraction.length > 2 || seconds >= 60 ? null : whole * 60 + seconds
}

/** Seconds as "3:38.5"; empty for what is no time. */
export function clockText(seconds: unknown): string {
  const time = numText(seconds)
  if (time === null || time < 0) return ''
  const [minutes, rest] = minutesAndSeconds(time)
  return `${minutes}:${rest < 10 ? '0' : ''}${rest}`
}

/** Whole minutes, and the rest to two decimals and always below 60. */
export function minutesAndSeconds(time: number): [minutes: number, seconds: number] {
  const minutes = Math.floor(time / 60)
  const rest = toHundredth(time - minutes * 60)
  return rest >= 60 ? [minutes + 1, 0] : [minutes, rest]
}

/** Whether a student can plausibly have reached this result. */
export function validRaw(project: MeasuredProject, raw: unknown): boolean {
  const value = rawNumber(project, raw)
  if (value === null || !Number.isFinite(value)) return false
  if (project.manual_only) return value >= 0 && value <= plainNumber(project.max_score ?? Number.NaN)
  const bounds = boundsOf(project)
  if (bounds.length === 0) return true
  if (isTimed(project)) return value >= Math.min(...bounds) * 0.5 && value <= LONGEST_TIME_S
  return value >= Math.min(0, ...bounds) && value <= Math.max(...bounds) * 1.5
}

function boundsOf(project: MeasuredProject): number[] {
  return listOf(project.thresholds)
    .map((rung) => rawNumber(project, rung?.[0]))
    .filter((bound) => bound !== null)
}

/** A rung beyond the longest time only stands for "any slower result" and says nothing about the event. */
function timesToReach(project: MeasuredProject): number[] {
  return boundsOf(project).filter((time) => time <= LONGEST_TIME_S)
}

/** The text that somebody typed to get this number, without the noise of arithmetic; null when there is none. */
function typedForm(value: number): string | null {
  const text = String(value)
  if (!Number.isFinite(value) || value < 0 || text.includes('e')) return null
  if (!/\.\d{3}/.test(text)) return text
  const rounded = toHundredth(value)
  return Math.abs(rounded - value) > 1e-9 ? null : String(rounded)
}
