import { entryOf, type Fields, fieldsOf, textOf } from '../../../kit/plain-data.ts'
import { digitOf } from '../../class-key.ts'
import type { ItemKey } from '../../fitness/items.ts'
import type { EntranceRecord } from '../record.ts'
import type { EntranceProject } from '../standard.ts'

/** A source of practice plans that somebody else may publish as `PE_RX`. Nothing about it is relied on. */
export interface PrescriptionEngine {
  /** Item, then segment, then possibly sex, then tier. */
  PRESCRIPTIONS?: Fields
  SEG?(grade: number): unknown
  weekPlanOf?(item: string, student: { grade: number; gender: string; pct: number; name: string }): unknown
}

/** Asked at every use: the engine may come and go. */
export type FindEngine = () => PrescriptionEngine | undefined

/** Who is to practise what, and how well they do in it now. */
export interface Practice {
  project: EntranceProject
  student: Pick<EntranceRecord, 'grade' | 'gender'>
  percent: number
}

export interface WeekPlanRow {
  day: string
  content: string
  minutes: string
}

const EXAM_GRADE = 9
const MOST_DAYS = 8

/** The shuttle run stands before the sprint, whose name it contains. */
const NAME_HINTS: readonly [hint: RegExp, item: ItemKey][] = [
  [/1000米|一千米/, 'run_1000m_ms'],
  [/800米|八百米/, 'run_800m_ms'],
  [/跳绳/, 'rope_skip_1min'],
  [/跳远/, 'standing_long_jump_cm'],
  [/坐位体前屈/, 'sit_and_reach_cm'],
  [/仰卧起坐/, 'situps_1min'],
  [/引体/, 'pull_up'],
  [/50米?×8|往返跑/, 'shuttle_run_50x8_ms'],
  [/50米/, 'run_50m_s'],
  [/肺活量/, 'vital_capacity_ml'],
  [/足球/, 'football_dribble_20m_s'],
]

/** One line on how to practise; nothing when the engine has none or fails. */
export function planText(
  findEngine: FindEngine,
  { project, student, percent }: Practice,
): string | undefined {
  return consult(findEngine, project, (engine, item) => {
    const segments = fieldsOf(entryOf(engine.PRESCRIPTIONS, item))
    const own = entryOf(segments, segmentOf(engine, gradeNumberOf(student.grade)))
    const tiers = tiersOf(fieldsOf(own || segments['common'] || Object.values(segments)[0]), student.gender)
    const tier = tiers[tierOf(percent)] || tiers['edge'] || tiers['weak'] || tiers['good']
    return textOf(fieldsOf(tier)['plan']) || undefined
  })
}

/** A week of practice at home; no rows when the engine has none or fails. */
export function weekPlanRows(findEngine: FindEngine, { project, student, percent }: Practice): WeekPlanRow[] {
  const rows = consult(findEngine, project, (engine, item) => {
    const answer = engine.weekPlanOf?.(item, {
      grade: gradeNumberOf(student.grade),
      gender: student.gender || '',
      pct: percent,
      name: project.name || '',
    })
    const days = [answer, fieldsOf(answer)['days'], fieldsOf(answer)['rows']].find(Array.isArray)
    return days?.slice(0, MOST_DAYS).map(dayRowOf)
  })
  return (rows ?? []).filter((row) => row.content)
}

function consult<T>(
  findEngine: FindEngine,
  project: EntranceProject,
  ask: (engine: PrescriptionEngine, item: string) => T | undefined,
): T | undefined {
  try {
    const engine = findEngine()
    const hinted = NAME_HINTS.filter(([hint]) => hint.test(project.name)).map(([, item]) => item)
    const item = [project.project_id, ...hinted].find((key) => entryOf(engine?.PRESCRIPTIONS, key))
    return engine && item ? ask(engine, item) : undefined
  } catch {
    return undefined
  }
}

function gradeNumberOf(grade: unknown): number {
  const text = textOf(grade)
  const digits = /\d+/.exec(text)
  if (digits) return Number(digits[0])
  return digitOf(/([一二三四五六七八九])年级/.exec(text)?.[1] ?? '') || EXAM_GRADE
}

function segmentOf(engine: PrescriptionEngine, grade: number): string {
  const usual = grade <= 6 ? 'seg5_6' : 'segJH'
  try {
    return textOf(engine.SEG?.(grade)) || usual
  } catch {
    return usual
  }
}

function tiersOf(segment: Fields, gender: string | undefined): Fields {
  const { weak, edge, good, male, female, common } = segment
  if (weak || edge || good) return segment
  const bySex = (gender === '女' && female) || (gender === '男' && male)
  return fieldsOf(bySex || common || Object.values(segment).find((variant) => fieldsOf(variant)['weak']))
}

function tierOf(percent: number): 'weak' | 'edge' | 'good' {
  if (percent < 60) return 'weak'
  return percent < 75 ? 'edge' : 'good'
}

function dayRowOf(row: unknown, position: number): WeekPlanRow {
  const { day, weekday, content, plan, text, minutes, min } = fieldsOf(row)
  return {
    day: textOf(day || weekday) || `第${position + 1}天`,
    content: textOf(content || plan || text),
    minutes: textOf(minutes) || textOf(min),
  }
}
