import type { Sex } from '../fitness/items.ts'

/** An item that both the phone and the computer can record. */
export interface FitnessTaskItem {
  key: string
  name: string
  unit: string
  /** Timed on the stopwatch. */
  timing: boolean
  /** Entered as minutes and seconds. */
  clock: boolean
  dec?: number
  minGrade: number
  maxGrade?: number
  gender?: Sex
  /** Below this grade both sexes do it. */
  genderFromGrade?: number
}

export interface GenderFitResult {
  applies: boolean
  status: 'ok' | 'mismatch' | 'missing'
  scope: Sex | 0
}

const measured = (unit: string, dec: number) => ({ unit, timing: false, clock: false, dec })
const sprint = { unit: '秒', timing: true, clock: false, dec: 2 }
const longRun = { unit: '分.秒', timing: true, clock: true }

export const TASK_ITEMS: readonly FitnessTaskItem[] = [
  { key: 'run_50m_s', name: '50米跑', ...sprint, minGrade: 1 },
  { key: 'vital_capacity_ml', name: '肺活量', ...measured('毫升', 0), minGrade: 1 },
  { key: 'sit_and_reach_cm', name: '坐位体前屈', ...measured('厘米', 1), minGrade: 1 },
  { key: 'rope_skip_1min', name: '跳绳', ...measured('次', 0), minGrade: 1, maxGrade: 6 },
  { key: 'situps_1min', name: '仰卧起坐', ...measured('次', 0), minGrade: 3, gender: 2, genderFromGrade: 7 },
  { key: 'shuttle_run_50x8_ms', name: '耐力跑 50×8', ...longRun, minGrade: 5, maxGrade: 6 },
  { key: 'standing_long_jump_cm', name: '立定跳远', ...measured('厘米', 1), minGrade: 7 },
  { key: 'pull_up', name: '引体向上', ...measured('次', 0), minGrade: 7, gender: 1 },
  { key: 'run_800m_ms', name: '800米跑', ...longRun, minGrade: 7, gender: 2 },
  { key: 'run_1000m_ms', name: '1000米跑', ...longRun, minGrade: 7, gender: 1 },
]

/** Copies of the items that a grade is tested in. */
export function candidateItems(grade: unknown): FitnessTaskItem[] {
  const year = Number(grade)
  return TASK_ITEMS.filter(({ minGrade, maxGrade = year }) => year >= minGrade && year <= maxGrade).map(
    (item) => ({ ...item }),
  )
}

/** The one sex that does the item in this grade; 0 for both. */
export function genderScopeOf(key: string, grade: unknown): Sex | 0 {
  const { gender = 0, genderFromGrade } = TASK_ITEMS.find((item) => item.key === key) ?? {}
  return genderFromGrade === undefined || Number(grade) >= genderFromGrade ? gender : 0
}

/** A student whose sex is not recorded is not let into an item for one sex. */
export function genderFit(key: string, grade: unknown, sex: unknown): GenderFitResult {
  const scope = genderScopeOf(key, grade)
  const code = sexCode(sex)
  if (scope === 0 || code === scope) return { applies: true, status: 'ok', scope }
  return { applies: false, status: code === 0 ? 'missing' : 'mismatch', scope }
}

/** 1 male, 2 female, 0 for what says neither. */
export function sexCode(value: unknown): Sex | 0 {
  const text = String(value)
  if (['1', '男', 'male'].includes(text)) return 1
  return ['2', '女', 'female'].includes(text) ? 2 : 0
}
