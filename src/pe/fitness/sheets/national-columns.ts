import { msToClock } from '../clock-text.ts'
import { type ItemKey, MS_LOOKUP_ITEMS } from '../items.ts'
import type { FitnessRecord } from '../record.ts'

export const IDENTITY_COLUMNS = [
  '年级编号',
  '班级编号',
  '班级名称',
  '学籍号',
  '民族代码',
  '姓名',
  '性别',
  '出生日期',
  '家庭住址',
] as const

/** The item columns of the national upload, in the order in which a record lists their results. */
export const COLUMN_ITEMS: ReadonlyMap<string, ItemKey> = new Map([
  ['身高', 'height_cm'],
  ['体重', 'weight_kg'],
  ['肺活量', 'vital_capacity_ml'],
  ['50米跑', 'run_50m_s'],
  ['坐位体前屈', 'sit_and_reach_cm'],
  ['一分钟跳绳', 'rope_skip_1min'],
  ['一分钟仰卧起坐', 'situps_1min'],
  ['50米×8往返跑', 'shuttle_run_50x8_ms'],
  ['立定跳远', 'standing_long_jump_cm'],
  ['引体向上', 'pull_up'],
  ['1000米跑', 'run_1000m_ms'],
  ['800米跑', 'run_800m_ms'],
])

const COMMON = ['身高', '体重', '肺活量', '50米跑', '坐位体前屈']
const PRIMARY = [...COMMON, '一分钟跳绳', '一分钟仰卧起坐', '50米×8往返跑']
const JUNIOR = [...COMMON, '立定跳远', '引体向上', '一分钟仰卧起坐', '1000米跑', '800米跑']
const MIXED = [...new Set([...PRIMARY, ...JUNIOR])]

/** The header row of a school stage; every stage above primary has the junior columns. */
export function nationalHeader(stage: string): string[] {
  const items = stage === 'primary' ? PRIMARY : stage === 'mix' ? MIXED : JUNIOR
  return [...IDENTITY_COLUMNS, ...items]
}

/** A record's raw results under the item columns of a header. With a stage, other stages' columns stay empty. */
export function resultCells(
  record: FitnessRecord,
  header: readonly string[],
  stage: string | null,
): (number | string)[] {
  const own = stage === null ? MIXED : stage === 'primary' ? PRIMARY : JUNIOR
  return header.slice(IDENTITY_COLUMNS.length).map((column) => {
    const item = own.includes(column) ? COLUMN_ITEMS.get(column) : undefined
    const raw = item && record.items?.[item]?.raw
    if (!item || raw == null) return ''
    return MS_LOOKUP_ITEMS.has(item) ? (msToClock(raw) ?? '') : raw
  })
}

/** The ethnic code that a value names, 1 to 56, or null. None is ever assumed. */
export function ethnicCode(code: number | null): number | null {
  return code !== null && Number.isInteger(code) && code >= 1 && code <= 56 ? code : null
}
