import { scoreProject } from '../../../../entrance/scoring/project-score.ts'
import {
  clockText,
  goesBelowZero,
  isTimed,
  longRunProject,
  longRunSeconds,
  minutesAndSeconds,
  validRaw,
} from '../../../../entrance/scoring/raw-result.ts'
import type { EntranceProject } from '../../../../entrance/standard.ts'
import type { ScoreInputSpec } from '../../../score-entry/input/mount.ts'
import type { PhoneRecord } from '../work/record.ts'

const NUMBER = /^-?(\d+\.?\d*|\.\d+)$/
const MARKED_TIME = /^(\d{1,3})\s*[:'′分]\s*(\d{1,2}(?:\.\d+)?)\s*["″秒]?$/

/** A typed result in the project's unit; nothing for text that is none. On a long run "3.38" is 3 min 38 s. */
export function smartSeconds(typed: string, project: EntranceProject): number | undefined {
  const text = typed.trim()
  const longRun = longRunSeconds(project, text)
  if (longRun !== undefined) return longRun ?? undefined
  const number = NUMBER.test(text) ? Number(text) : undefined
  if (!isTimed(project)) return number
  const [, minutes, seconds] = MARKED_TIME.exec(text) ?? []
  if (minutes === undefined) return number !== undefined && number > 0 ? number : undefined
  // Without the noise of binary fractions, which would travel to the computer.
  return Number(seconds) < 60 ? Number((Number(minutes) * 60 + Number(seconds)).toFixed(6)) : undefined
}

/** The value that a typed text is saved as, or why it is not. */
export function checkResult(typed: string, project: EntranceProject): { raw: number } | { fault: string } {
  const text = typed.trim()
  if (!text) return { fault: '请先输入成绩' }
  const raw = smartSeconds(text, project)
  const longRun = longRunProject(project)
  if (raw === undefined) {
    const help = longRun ? '（写 4=4分钟，218=218秒，3.38=3分38秒；秒位须小于 60）' : ''
    return { fault: `成绩格式不正确，请检查后再记入${help}` }
  }
  if (validRaw(project, raw)) return { raw }
  if (project.manual_only) return { fault: '手工分超出项目满分，请按官方成绩核对' }
  const mayBeMinutes = isTimed(project) && !longRun && /^\d+\.\d+$/.test(text)
  const help = mayBeMinutes ? '。如果是分秒，请写成 3:38 的形式（分:秒）' : ''
  return { fault: `成绩超出合理范围（${project.name} ${raw} ${project.unit ?? ''}），请核对后再记入${help}` }
}

/** A measured time as text that reads back as the same time. */
export function runText(seconds: number, project: EntranceProject): string {
  return longRunProject(project) ? clockText(seconds) : seconds.toFixed(2)
}

/** A long run shows as minutes and seconds, however it was typed. */
export function shownValue(
  { raw, rawText }: PhoneRecord,
  project: EntranceProject,
): { text: string; unit: string } {
  if (!longRunProject(project) || !(raw > 0))
    return { text: rawText || String(raw ?? ''), unit: project.unit ?? '' }
  const [minutes, rest] = minutesAndSeconds(raw)
  return { text: `${minutes}分${rest < 10 ? '0' : ''}${rest}秒`, unit: '' }
}

export function keysFor(project: EntranceProject): ScoreInputSpec {
  return {
    precision: project.unit === '次' ? 0 : undefined,
    minuteSeconds: longRunProject(project),
    negative: goesBelowZero(project),
    placeholder: placeholderOf(project),
    readOnlyOnTouch: !project.manual_only,
  }
}

const scores = new WeakMap<PhoneRecord, number | null>()

/** Worked out once for each record: a class has thousands by the end of its year. */
export function scoreOf(record: PhoneRecord, project: EntranceProject): number | null {
  if (!scores.has(record)) scores.set(record, scoreProject(project, record.raw))
  return scores.get(record) ?? null
}

function placeholderOf(project: EntranceProject): string {
  if (project.manual_only) return '输入官方项目得分'
  if (longRunProject(project)) return '如 3:38（3分38秒）'
  return isTimed(project) ? '输入秒数，如 8.05' : '输入成绩'
}
