/*
 * Turns the phone's roster into a line of text, a flag for gaps and a line about its age. Whether
 * every student has a name is worked out first, and both text and flag follow from that.
 */
import type { HubConfig } from '../../../hub/records.ts'

export interface RosterStatus {
  text: string
  /** Students are missing, or some of them have no name. */
  incomplete: boolean
  time: string
}

/**
 * No time zone is given, so times appear in the device's own.
 */
const WHEN = new Intl.DateTimeFormat('zh-CN', {
  year: 'numeric',
  month: '2-digit',
  day: '2-digit',
  hour: '2-digit',
  minute: '2-digit',
})

/** How complete the phone's roster is, and of when. */
export function rosterStatus(config: HubConfig | null | undefined): RosterStatus {
  if (!config || !Array.isArray(config.students)) {
    return { text: '名单资料尚未获取完整', incomplete: true, time: '' }
  }
  const { students, mirrorAt, __local: phoneOnly } = config
  const named = students.filter((student) => typeof student?.name === 'string' && student.name.trim()).length
  // Also true for an empty roster, 0 of 0, which is why `incomplete` tests for zero separately.
  const complete = named === students.length
  return {
    text: rosterText(named, complete, phoneOnly === true),
    incomplete: named === 0 || !complete,
    time: phoneOnly ? '手机本机资料' : timeText(mirrorAt),
  }
}

function rosterText(named: number, complete: boolean, phoneOnly: boolean): string {
  if (!complete) return '名单资料不完整'
  if (phoneOnly) return `本机名单 · ${named} 人`
  return named > 0 ? `电脑名单 · ${named} 人` : '电脑尚无学生名单'
}

function timeText(mirrorAt: unknown): string {
  const at = typeof mirrorAt === 'string' || typeof mirrorAt === 'number' ? new Date(mirrorAt) : undefined
  if (!at || Number.isNaN(at.getTime())) return '电脑未提供名单更新时间'
  return `电脑资料更新时间：${WHEN.format(at)}`
}
