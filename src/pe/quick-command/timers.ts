/*
 * Looks up a spoken word among the timer modes and then the fitness items, and returns an action
 * with the address of the page to open. A word in neither table gives `undefined`, which `parse`
 * turns into a refusal.
 */
import type { TimerAction } from './command.ts'

/**
 * Fitness is left out because its address needs an item and not a mode.
 */
type TimerMode = Exclude<TimerAction['mode'], 'fitness'>

/**
 * Words are compared whole, so 倒计时 is not caught by the 计时 of the stopwatch.
 */
const TIMER_MODES: readonly { words: string[]; mode: TimerMode; label: string }[] = [
  { words: ['秒表', '正计时', '计时器', '计时'], mode: 'stopwatch', label: '秒表' },
  { words: ['倒计时'], mode: 'countdown', label: '倒计时' },
  { words: ['间歇训练', '间歇'], mode: 'interval', label: '间歇训练' },
]

/**
 * `k` goes into the page address as it stands, so 五十米 opens `fitness.html?p=run_50m_s`.
 */
const FITNESS_PROJECTS: readonly { words: string[]; k: string; label: string }[] = [
  { words: ['五十米', '50米', '50米跑'], k: 'run_50m_s', label: '50米跑' },
  { words: ['八百米', '800米', '800米跑'], k: 'run_800m_ms', label: '800米跑' },
  { words: ['一千米', '1000米', '1000米跑'], k: 'run_1000m_ms', label: '1000米跑' },
  { words: ['往返跑', '50×8往返跑', '50x8往返跑'], k: 'shuttle_run_50x8_ms', label: '50×8往返跑' },
  { words: ['跳绳', '一分钟跳绳'], k: 'rope_skip_1min', label: '一分钟跳绳' },
  { words: ['仰卧起坐', '一分钟仰卧起坐'], k: 'situps_1min', label: '一分钟仰卧起坐' },
  { words: ['立定跳远', '跳远'], k: 'standing_long_jump_cm', label: '立定跳远' },
  { words: ['坐位体前屈', '体前屈'], k: 'sit_and_reach_cm', label: '坐位体前屈' },
]

/** The timer or fitness item that a word names. */
export function timerFor(word: string): TimerAction | undefined {
  const timer = TIMER_MODES.find(({ words }) => words.includes(word))
  if (timer) return { type: 'timer', mode: timer.mode, label: timer.label, href: timerAddress(timer.mode) }
  const item = FITNESS_PROJECTS.find(({ words }) => words.includes(word))
  return (
    item && { type: 'timer', mode: 'fitness', k: item.k, label: item.label, href: fitnessAddress(item.k) }
  )
}

export function timerAddress(mode: TimerMode): string {
  return `timer.html?mode=${mode}`
}

export function fitnessAddress(item: string): string {
  return `fitness.html?p=${item}`
}
