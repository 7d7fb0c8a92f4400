/*
 * Turns typed text into a score, or into a message that says what to correct. The project's unit
 * decides the reading: timed text becomes seconds, counts must be whole numbers, and anything else
 * goes on as typed. scoreRaw then checks the range before it asks for the score. Expects text that
 * is already trimmed.
 */
import { scoreProject } from '../../../../entrance/scoring/project-score.ts'
import { validRaw } from '../../../../entrance/scoring/raw-result.ts'
import type { EntranceProject, EntranceStandard } from '../../../../entrance/standard.ts'

/**
 * Searched for anywhere in the unit, so 分秒 is timed as well.
 */
const TIME_UNIT = /秒|min|s/i
const MINUTES_AND_SECONDS = /^(\d{1,3})\s*[:：'′分]\s*(\d{1,2}(?:\.\d+)?)\s*["″秒]?$/
const BANDS_SHOWN = 4

export type Scored = { score: number } | { problem: string }

/** What a typed result is worth, or why that cannot be said. */
export function scoreTyped(project: EntranceProject, typed: string): Scored {
  if (TIME_UNIT.test(project.unit)) {
    const seconds = smartSeconds(typed)
    if (seconds === undefined) return { problem: '格式待确认（计时类可输 4:30 或 270 秒）' }
    return scoreRaw(project, seconds, '成绩超出该项目合理范围，请核对秒数；分秒请用 3:38')
  }
  // Refuses signs and decimals: 12 passes on as text, 12.5 stops here.
  if (project.unit === '次' && !/^\d+$/.test(typed)) return { problem: '计次项目请输入整数' }
  return scoreRaw(project, typed, '成绩超出该项目合理范围，请核对单位')
}

/** The exam's full mark and the project's best bands. */
export function bandLine({ max_score }: EntranceStandard, { thresholds, unit }: EntranceProject): string {
  // Takes the first four as they stand, so the thresholds must come best first. A pair of 220 and
  // 10 in 秒 reads 10分=220秒.
  const bands = thresholds.slice(0, BANDS_SHOWN).map(([raw, score]) => `${score}分=${raw}${unit}`)
  return `满分 ${max_score ?? '?'} · 档位参考：${bands.join('  ')}`
}

function scoreRaw(project: EntranceProject, raw: number | string, outOfRange: string): Scored {
  // Checked first, so that a slip in the unit gets a hint instead of a score.
  if (!validRaw(project, raw)) return { problem: outOfRange }
  const score = scoreProject(project, raw)
  return score === null ? { problem: `没算出来：成绩格式不对（${project.unit}）` } : { score }
}

/** A bare number is seconds: 3.38 is never taken for 3:38. */
function smartSeconds(typed: string): number | undefined {
  const [, minutes, seconds] = MINUTES_AND_SECONDS.exec(typed) ?? []
  // 3:40 gives 220, and 0:45 gives 45 because the text "0" is truthy. 3:60 is refused rather than
  // carried over to 4:00.
  if (minutes) return Number(seconds) < 60 ? Number(minutes) * 60 + Number(seconds) : undefined
  // 270秒 and 270 both give 270. Zero, negative numbers and other text end as undefined.
  const plain = Number(typed.replace(/秒$/, ''))
  return Number.isFinite(plain) && plain > 0 ? plain : undefined
}
