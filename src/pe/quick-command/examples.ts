import { fitnessAddress, timerAddress } from './timers.ts'

/** A button that opens a page, or fills in a sample sentence. */
export type QuickPreset = { id: string; label: string } & ({ href: string } | { fill: string })

export const PRESETS: readonly Readonly<QuickPreset>[] = [
  { id: 'timer-sw', label: '秒表', href: timerAddress('stopwatch') },
  { id: 'timer-cd', label: '倒计时', href: timerAddress('countdown') },
  { id: 'timer-iv', label: '间歇训练', href: timerAddress('interval') },
  { id: 'fit-50m', label: '五十米计时', href: fitnessAddress('run_50m_s') },
  { id: 'fit-rope', label: '跳绳计时', href: fitnessAddress('rope_skip_1min') },
  { id: 'leave', label: '记请假', fill: '张三请假一天' },
  { id: 'absent', label: '记缺勤', fill: '张三今天没来' },
  { id: 'points-plus', label: '加2分', fill: '张三加2分' },
  { id: 'progress', label: '记进步', fill: '张三跳远进步了' },
]

/** Sentences that are understood, for whoever said one that is not. */
export function HINT_LINES(): string[] {
  return [
    '张三请假两天 / 张三请3天假',
    '给五一班加5分 / 三(2)班减两分',
    '张三课堂纪律加2分 / 张三跳远进步了',
    '张三今天没来 / 张三迟到 / 张三见习',
    '开始秒表 / 开始倒计时 / 开始五十米',
  ]
}
