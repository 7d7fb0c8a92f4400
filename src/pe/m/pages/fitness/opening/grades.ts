/*
 * Turns the many ways of writing a school grade into one number from 1 to 14, and settles on a
 * single grade for a class. `gradeNumber` reads one text; `resolveClassGrade` runs it over the
 * students, the class list and the class's name, and accepts a grade only if all readable values
 * agree.
 */
import { digitOf } from '../../../../class-key.ts'
import type { HubConfig, StudentRow } from '../../../hub/records.ts'

export interface ClassGradeResolution {
  grade: number | null
  source: '' | '名册年级' | '班级年级' | '班级名称'
  reason: '' | 'conflict' | 'unknown'
}

const PRIMARY = ['一年级', '二年级', '三年级', '四年级', '五年级', '六年级']
const LATER = ['初一', '初二', '初三', '高一', '高二', '高三', '大一／大二', '大三／大四']

/** The grades 1 to 14, as a teacher picks them. */
export const GRADE_NAMES: readonly string[] = [...PRIMARY, ...LATER]

/**
 * Grade 7 gives `LATER[0]`, 初一; grade 3 gives a negative index, thus the fallback 3年级.
 */
export const gradeLabel = (grade: number): string => LATER[grade - PRIMARY.length - 1] ?? `${grade}年级`

const CLASS_NUMBER = String.raw`\(?\d+\)?`
const YEAR = '(?:小学|小)?(十一|十二|十|[一二三四五六七八九]|1[0-2]|[1-9])'
const STAGE_FORM = new RegExp(`^([初高大])([一二三四])(?:年级)?(?:${CLASS_NUMBER}班?)?$`)
const YEAR_FORM = new RegExp(`^${YEAR}(?:年级)?(?:${CLASS_NUMBER}班?)?$`)
const YEAR_FIRST = new RegExp(`^${YEAR}年级`)
const STAGE_FIRST = new RegExp(`^([初高])([一二三])(?:年级)?${CLASS_NUMBER}班`)

/** The grade, 1 to 14, that a value or a class's name stands for; null where the teacher has to be asked. */
export function gradeNumber(value: unknown): number | null {
  const text = String(value ?? '')
    .replace(/\s+/g, '')
    .replace(/（/g, '(')
    .replace(/）/g, ')')
  // A bare number is decided here: 14 passes, while 0 and 15 give null.
  if (/^\d{1,2}$/.test(text)) return Number(text) >= 1 && Number(text) <= 14 ? Number(text) : null
  // The strict form comes first; the other allows more text after the class. 初二(3)班 gives 6 + 2 =
  // 8.
  const [, stage, yearInStage = ''] = STAGE_FORM.exec(text) ?? STAGE_FIRST.exec(text) ?? []
  if (stage) return stageGrade(stage, digitOf(yearInStage))
  const [, year] = YEAR_FORM.exec(text) ?? YEAR_FIRST.exec(text) ?? []
  if (!year) return null
  // Chinese numerals make `Number` NaN, which is falsy, so 十一 is read as 10 + 1.
  return Number(year) || (year.startsWith('十') ? 10 + digitOf(year.slice(1)) : digitOf(year))
}

function stageGrade(stage: string, year: number): number | null {
  if (stage === '大') return year <= 2 ? 13 : 14
  // The pattern also lets 初四 and 高四 through; they have no grade here.
  if (year > 3) return null
  return (stage === '初' ? 6 : 9) + year
}

/** The one grade on which the students, the class list and the class's name agree. */
export function resolveClassGrade(
  config: Pick<HubConfig, 'classes'>,
  className: string,
  students: readonly StudentRow[],
): ClassGradeResolution {
  // Empty ids are dropped, so a class without an id is not matched through them.
  const ids = new Set(students.flatMap(({ classId }) => classId || []))
  const rows = (config.classes ?? []).filter(
    ({ id = '', ...row }) => (row.name || row.className) === className || id === className || ids.has(id),
  )
  // Unreadable values are left out and therefore cannot cause a conflict.
  const from = (source: ClassGradeResolution['source'], values: readonly unknown[]) =>
    values.map((value) => ({ grade: gradeNumber(value), source })).filter(({ grade }) => grade !== null)
  // The order decides which source is named when all agree: students, then class list, then name.
  const [first, ...others] = [
    ...from(
      '名册年级',
      students.map(({ grade }) => grade),
    ),
    ...from(
      '班级年级',
      rows.map((row) => row['grade']),
    ),
    ...from('班级名称', [className]),
  ]
  // Values 7, 7 and 7 give grade 7 with the first one's source; a single 8 among them makes it a
  // conflict.
  if (first && others.every(({ grade }) => grade === first.grade)) return { ...first, reason: '' }
  return { grade: null, source: '', reason: first ? 'conflict' : 'unknown' }
}
