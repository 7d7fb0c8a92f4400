/** All fitness items in their canonical order; a key's ending names the unit that its results are stored in. */
export const ITEM_KEYS = [
  'height_cm',
  'weight_kg',
  'bmi',
  'vital_capacity_ml',
  'run_50m_s',
  'sit_and_reach_cm',
  'rope_skip_1min',
  'situps_1min',
  'shuttle_run_50x8_ms',
  'run_800m_ms',
  'run_1000m_ms',
  'pull_up',
  'football_dribble_20m_s',
  'rope_skip_bonus',
  'standing_long_jump_cm',
] as const

export type ItemKey = (typeof ITEM_KEYS)[number]

/** The items that are measured directly and scored by a ladder; only these can be corrected from outside. */
export const SYNC_CHANGE_ITEMS = [
  'vital_capacity_ml',
  'run_50m_s',
  'sit_and_reach_cm',
  'rope_skip_1min',
  'situps_1min',
  'shuttle_run_50x8_ms',
  'run_800m_ms',
  'run_1000m_ms',
  'pull_up',
  'football_dribble_20m_s',
  'standing_long_jump_cm',
] as const satisfies readonly ItemKey[]

export type MeasuredItem = (typeof SYNC_CHANGE_ITEMS)[number]

/** 1 boys, 2 girls. */
export type Sex = 1 | 2

export const SCHEMES = ['single', 'national', 'city'] as const

export type Scheme = (typeof SCHEMES)[number]

export type GradeWord = '优' | '良' | '及' | '不及'

export type BmiWord = '正常' | '低体重' | '超重' | '肥胖'

/** Grade words as files write them, white space removed, and as records keep them. */
export const GRADE_MAP: Readonly<Record<string, GradeWord>> = {
  优: '优',
  优秀: '优',
  良: '良',
  良好: '良',
  及: '及',
  及格: '及',
  不及: '不及',
  不及格: '不及',
}

export const BMI_MAP: Readonly<Record<string, BmiWord>> = {
  正常: '正常',
  低体重: '低体重',
  超重: '超重',
  肥胖: '肥胖',
}

const GRADES_1_2: readonly ItemKey[] = [
  'bmi',
  'vital_capacity_ml',
  'run_50m_s',
  'sit_and_reach_cm',
  'rope_skip_1min',
]
const GRADES_3_4: readonly ItemKey[] = [...GRADES_1_2, 'situps_1min']
const GRADES_5_6: readonly ItemKey[] = [...GRADES_3_4, 'shuttle_run_50x8_ms']
const GRADES_7_UP: readonly ItemKey[] = [
  'bmi',
  'vital_capacity_ml',
  'run_50m_s',
  'sit_and_reach_cm',
  'standing_long_jump_cm',
  'pull_up',
  'situps_1min',
  'run_1000m_ms',
  'run_800m_ms',
]

/** The items that each grade must take; from grade 7 those of boys and girls together. */
export const EXPECTED: Readonly<Record<number, readonly ItemKey[]>> = {
  1: GRADES_1_2,
  2: GRADES_1_2,
  3: GRADES_3_4,
  4: GRADES_3_4,
  5: GRADES_5_6,
  6: GRADES_5_6,
  7: GRADES_7_UP,
  8: GRADES_7_UP,
  9: GRADES_7_UP,
  10: GRADES_7_UP,
  11: GRADES_7_UP,
  12: GRADES_7_UP,
  13: GRADES_7_UP,
  14: GRADES_7_UP,
}

/** The units that results are stored in. */
export const UNITS = {
  height_cm: 'cm',
  weight_kg: 'kg',
  bmi: 'kg/m²',
  vital_capacity_ml: 'ml',
  run_50m_s: 's',
  sit_and_reach_cm: 'cm',
  rope_skip_1min: '个',
  situps_1min: '个',
  shuttle_run_50x8_ms: 'ms',
  run_800m_ms: 'ms',
  run_1000m_ms: 'ms',
  pull_up: '个',
  football_dribble_20m_s: 's',
  standing_long_jump_cm: 'cm',
  rope_skip_bonus: '分',
} as const satisfies Record<ItemKey, string>

/** The units that people read; times are shown in seconds whatever they are stored in. */
export const ITEM_UNIT_CN: Readonly<Record<MeasuredItem, string>> = {
  vital_capacity_ml: '毫升',
  run_50m_s: '秒',
  sit_and_reach_cm: '厘米',
  rope_skip_1min: '个',
  situps_1min: '个',
  shuttle_run_50x8_ms: '秒',
  run_800m_ms: '秒',
  run_1000m_ms: '秒',
  pull_up: '个',
  football_dribble_20m_s: '秒',
  standing_long_jump_cm: '厘米',
}

/** The direction in which a result improves. */
export const ITEM_DIR: Readonly<Record<MeasuredItem, 'lower' | 'higher'>> = {
  vital_capacity_ml: 'higher',
  run_50m_s: 'lower',
  sit_and_reach_cm: 'higher',
  rope_skip_1min: 'higher',
  situps_1min: 'higher',
  shuttle_run_50x8_ms: 'lower',
  run_800m_ms: 'lower',
  run_1000m_ms: 'lower',
  pull_up: 'higher',
  football_dribble_20m_s: 'lower',
  standing_long_jump_cm: 'higher',
}

/** The items whose results and tables are in milliseconds. */
export const MS_LOOKUP_ITEMS: ReadonlySet<ItemKey> = new Set(ITEM_KEYS.filter((item) => UNITS[item] === 'ms'))

/** The items open to single scores from outside, and the unit in which those travel, whatever a page shows. */
export const SYNC_SCORE_ITEMS = Object.freeze({ run_50m_s: Object.freeze({ unit: 's' }) })

const HEADERS: Readonly<Record<ItemKey, readonly string[]>> = {
  height_cm: ['身高', '身高（cm）', '身高(cm)'],
  weight_kg: ['体重', '体重(kg)'],
  bmi: ['体重指数', 'bmi'],
  vital_capacity_ml: ['肺活量', '肺活量(ml)', '肺活量(毫升)'],
  run_50m_s: ['50米', '50米跑', '50米跑(s)'],
  sit_and_reach_cm: ['坐位体前屈', '坐位体前屈(cm)'],
  rope_skip_1min: ['跳绳', '跳绳(分/个)', '一分钟跳绳'],
  situps_1min: ['仰卧起坐', '仰卧起坐(分/个)', '一分钟仰卧起坐'],
  shuttle_run_50x8_ms: [
    '50米×8',
    '50米×8(min)',
    '50米×8往返跑',
    '50米x8',
    '50米X8',
    '50米x8(min)',
    '50米×8往返跑(min)',
  ],
  run_800m_ms: ['800米', '800米跑'],
  run_1000m_ms: ['1000米', '1000米跑'],
  pull_up: ['引体向上'],
  football_dribble_20m_s: [
    '20米足球绕杆运球射门',
    '20米足球绕杆运球射门（s)',
    '足球绕杆',
    '足球绕杆(秒)',
    '足球绕杆(秒·选填)',
  ],
  rope_skip_bonus: ['跳绳(加分项)', '跳绳加分'],
  standing_long_jump_cm: ['立定跳远', '立定跳远(cm)', '立定跳远(厘米)'],
}

/** Column headers of fitness spreadsheets and the items they name. */
export const ITEM_ALIAS: Readonly<Record<string, ItemKey>> = Object.fromEntries(
  entriesOf(HEADERS).flatMap(([item, headers]) => headers.map((header) => [header, item])),
)

/** The school stage of a grade, or null outside 1 to 14. */
export function nationalSegOfGrade(grade: number | string): 'primary' | 'jh' | 'sh' | 'uni' | null {
  const year = Number(grade)
  if (!(year >= 1 && year <= 14)) return null
  if (year <= 6) return 'primary'
  if (year <= 9) return 'jh'
  return year <= 12 ? 'sh' : 'uni'
}

/** The keys of a record whose keys are known. Cheaper than `entriesOf` where every student passes. */
export function keysOf<K extends string>(record: Readonly<Partial<Record<K, unknown>>>): K[] {
  return Object.keys(record) as K[]
}

/** The members of a record whose keys are known. */
export function entriesOf<K extends string, V>(record: Readonly<Partial<Record<K, V>>>): [K, V][] {
  return Object.entries(record) as [K, V][]
}
