/** An item as the page records it. */
export interface FitnessProject {
  k: string
  name: string
  unit: string
  /** Timed on the stopwatch. */
  timing: boolean
  /** Decimals of a typed result; 2 unless given. */
  dec?: number
  /** Typed and shown as minutes and seconds, stored in milliseconds. */
  clock?: boolean
  /** A task asks for it, but the phone does not know it: the computer reviews each result. */
  unknown?: boolean
}

/** In the order in which they are offered. */
export const PROJECTS: readonly FitnessProject[] = [
  { k: 'run_50m_s', name: '50米跑', unit: '秒', timing: true, dec: 2 },
  { k: 'rope_skip_1min', name: '一分钟跳绳', unit: '次', timing: false, dec: 0 },
  { k: 'situps_1min', name: '一分钟仰卧起坐', unit: '次', timing: false, dec: 0 },
  { k: 'standing_long_jump_cm', name: '立定跳远', unit: '厘米', timing: false, dec: 1 },
  { k: 'vital_capacity_ml', name: '肺活量', unit: '毫升', timing: false, dec: 0 },
  { k: 'pull_up', name: '引体向上', unit: '次', timing: false, dec: 0 },
  { k: 'sit_and_reach_cm', name: '坐位体前屈', unit: '厘米', timing: false, dec: 1 },
  { k: 'run_800m_ms', name: '800米跑', unit: '分.秒', timing: true, clock: true },
  { k: 'run_1000m_ms', name: '1000米跑', unit: '分.秒', timing: true, clock: true },
  { k: 'shuttle_run_50x8_ms', name: '50×8往返跑', unit: '分.秒', timing: true, clock: true },
]

const SHORT_NAMES = new Map([
  ['run_50m_s', '50米'],
  ['rope_skip_1min', '跳绳'],
  ['situps_1min', '仰卧起坐'],
  ['standing_long_jump_cm', '跳远'],
])

/** For chips and captions. */
export const shortName = ({ k, name }: FitnessProject): string => SHORT_NAMES.get(k) ?? name

export const isOneMinuteRope = ({ k, unit }: FitnessProject): boolean =>
  k === 'rope_skip_1min' && unit === '次'
