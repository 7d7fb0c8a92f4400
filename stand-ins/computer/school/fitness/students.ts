/*
 * Makes up fitness records by arithmetic alone, so the same grades and count give the same raw
 * results each time. `testedStudents` builds one record for each place in each grade, with raw
 * results but empty totals, and passes the whole list to `autoScoreBatch`. That call's return
 * value is not used: the scoring works on the very records that are returned.
 */
import { autoScoreBatch } from '../../../../src/pe/fitness/batch/auto-score.ts'
import { EXPECTED, type ItemKey } from '../../../../src/pe/fitness/items.ts'
import type { FitnessDetailRecord } from '../../../../src/pe/fitness/record.ts'

const SURNAMES = '王李张刘陈杨赵黄周吴徐孙胡朱高林何郭马罗'
const GIVEN = '浩宇梓涵子轩俊杰博文思远雨桐欣怡诗琪佳悦'
const CLASS_SIZE = 40

/** The weakest result, the step to the next, and how many steps there are. */
const RESULTS: Partial<Record<ItemKey, readonly [from: number, step: number, steps: number]>> = {
  height_cm: [125, 1, 31],
  weight_kg: [24, 1, 23],
  vital_capacity_ml: [1100, 50, 37],
  run_50m_s: [11.5, -0.25, 15],
  sit_and_reach_cm: [1, 0.5, 33],
  rope_skip_1min: [50, 4, 29],
  situps_1min: [16, 1, 35],
  shuttle_run_50x8_ms: [135_000, -1000, 41],
  football_dribble_20m_s: [22, -0.5, 19],
  standing_long_jump_cm: [150, 2, 43],
  pull_up: [2, 1, 13],
  run_1000m_ms: [300_000, -1000, 79],
  run_800m_ms: [280_000, -1000, 71],
}

/** Invented students of these grades, tested and scored. Every tenth has no ethnic code. */
export function testedStudents(grades: readonly number[], perGrade: number): FitnessDetailRecord[] {
  const records = grades.flatMap((grade) => Array.from({ length: perGrade }, (_, i) => student(grade, i)))
  autoScoreBatch(records)
  return records
}

function student(grade: number, i: number): FitnessDetailRecord {
  const class_no = 1 + Math.floor(i / CLASS_SIZE)
  const class_text = `${grade}年级${class_no}班`
  // Both strings have 20 characters, so names differ for the first 400 students of a grade and
  // then repeat. For grade 3, `i` 45 gives 杨 (45 % 20 = 5), 梓 (index 2) and 涵 (index 3), in class
  // 2.
  const name = SURNAMES.charAt(i % 20) + GIVEN.charAt(Math.floor(i / 20) % 20) + GIVEN.charAt(grade)
  const tested: ItemKey[] = ['height_cm', 'weight_kg', ...(EXPECTED[grade] ?? [])]
  if (grade >= 3 && grade <= 6) tested.push('football_dribble_20m_s')
  const items: FitnessDetailRecord['items'] = {}
  for (const item of tested) {
    const [from, step = 0, steps = 1] = RESULTS[item] ?? []
    // The multiplier runs from 0 to `steps` - 1. For the 50 m run, grade 3 and `i` 2 give (22 + 3)
    // % 15 = 10, so 11.5 - 2.5 = 9 seconds. An item with no row in `RESULTS` is left out.
    if (from !== undefined) items[item] = { raw: from + step * ((i * 11 + grade) % steps) }
  }
  return {
    student_uid: `G${9_000_000 + grade * 10_000 + i}`,
    match: { name, class_text },
    grade,
    class_no,
    class_text,
    gender: i % 2 ? 2 : 1,
    birth_serial: 44_000 - grade * 365 + (i % 365),
    ethnic: i % 10 === 9 ? null : 1,
    items,
    total: { national: {}, city: {}, single: {} },
    flags: [],
  }
}
