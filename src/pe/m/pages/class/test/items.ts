export type Unit = '次' | '厘米' | '秒' | '米'
export type ItemGroup = '跑类' | '跳类' | '力量类' | '柔韧性'

/** What can be tested, with the rules for its results. */
export interface ClassTestItem {
  name: string
  unit: Unit
  group: ItemGroup
  /** Timed with the stopwatch, whole heats at a time. */
  timing?: true
}

/** The item of a test. Records carry `name`; unit, keys and timing are those of the preset under it. */
export interface TestItem {
  preset: ClassTestItem
  name: string
}

const run = (name: string): ClassTestItem => ({ name, unit: '秒', group: '跑类', timing: true })

export const FIRST_RUN = run('50米跑')
export const FIRST_ITEM: ClassTestItem = { name: '一分钟跳绳', unit: '次', group: '跳类' }

export const PRESETS: readonly ClassTestItem[] = [
  FIRST_ITEM,
  { name: '一分钟仰卧起坐', unit: '次', group: '力量类' },
  { name: '引体向上', unit: '次', group: '力量类' },
  { name: '立定跳远', unit: '厘米', group: '跳类' },
  FIRST_RUN,
  { name: '坐位体前屈', unit: '厘米', group: '柔韧性' },
  run('100米跑'),
  run('200米跑'),
  run('300米跑'),
  run('400米跑'),
  run('800米跑'),
  run('1000米跑'),
  run('1200米跑'),
  run('3000米跑'),
  { name: '跳高', unit: '厘米', group: '跳类' },
  { name: '立定三级跳远', unit: '厘米', group: '跳类' },
  { name: '实心球', unit: '米', group: '力量类' },
  { name: '垒球', unit: '米', group: '力量类' },
  { name: '铅球', unit: '米', group: '力量类' },
  { name: '斜身引体', unit: '次', group: '力量类' },
]

export const PRESET_GROUP_ORDER: readonly ItemGroup[] = ['跑类', '跳类', '力量类', '柔韧性']

export const presetNamed = (name: string | null): ClassTestItem | undefined =>
  PRESETS.find((preset) => preset.name === name)

export const plainItem = (preset: ClassTestItem): TestItem => ({ preset, name: preset.name })

/** The run of this name. One of the teacher's own is timed as a sprint is. */
export function runNamed(name: string): TestItem {
  const preset = presetNamed(name)
  return preset ? plainItem(preset) : { preset: FIRST_RUN, name }
}

/** The name is the teacher's own. */
export const isCustom = ({ name }: TestItem): boolean => !presetNamed(name)

const LONG_RUNS = [400, 800, 1000, 1200, 3000]

/** Long enough for results in minutes and seconds. */
export function isLongRun({ name, unit }: ClassTestItem): boolean {
  const [, metres] = /^(\d{2,4})\s*米\s*跑$/.exec(name) ?? []
  return unit === '秒' && LONG_RUNS.includes(Number(metres))
}
