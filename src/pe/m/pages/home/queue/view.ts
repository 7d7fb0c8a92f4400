import type { HubConfig, QueueSummaryRow } from '../../../hub/records.ts'
import { mirrorTime } from '../../../shell/computer-time.ts'
import { splitByWho } from '../../../shell/todo/split.ts'

export interface QueueFacts {
  /** Records that wait to be sent. */
  count: number
  /** How many records want the teacher, and how many the computer; empty without any. */
  breakdown: string
  /** What came of the last try to send, or to read the roster. */
  note: string
  connection: string
  config: HubConfig
  classes: number
}

export interface QueueView {
  main: string
  small: string
  canSend: boolean
}

export function queueBreakdown(rows: readonly QueueSummaryRow[]): string {
  const { teacher, background } = splitByWho(rows)
  if (teacher.length + background.length === 0) return ''
  return `待老师处理 ${teacher.length} 条 · 后台待传或待入账 ${background.length} 条`
}

/** How the phone stands with the computer, and what is still on its way there. */
export function queueView(facts: QueueFacts): QueueView {
  const { count, breakdown, note, connection, config, classes } = facts
  const local = config.__local === true
  if (count > 0 || breakdown) {
    const origin = local
      ? '手机登记需核对传送；原电脑待传记录仍保留原去向。'
      : '原配对仍有效时可补传，重新配对不会自动迁移。'
    return { main: breakdown || `待核对 ${count} 条`, small: note || origin, canSend: count > 0 && !local }
  }
  const roster = local
    ? '正在使用手机名单，电脑同步暂不可用'
    : config.mirrorAt
      ? `电脑名单更新于 ${mirrorTime(config.mirrorAt)}`
      : '还未读取电脑名单'
  return { main: note || connection, small: `${classes} 个班级；${roster}`, canSend: false }
}
