/*
 * Gives each athlete status its Chinese wording and badge tone, and the Record type makes
 * compilation fail when a status has no entry.
 */
import type { BadgeProps } from '../../../kit/ui/status/badge.tsx'
import type { AthleteStatus } from '../../api/endpoints/athletes.ts'

interface StatusWords {
  label: string
  tone: BadgeProps['tone']
  description: string
  /** Under the name on the athlete's own page. */
  headline: string
}

/**
 * No field is optional, so an empty string stands where a status has nothing to say.
 */
export const STATUSES: Readonly<Record<AthleteStatus, StatusWords>> = {
  active: { label: '在训', tone: 'good', description: '正常参加训练与点名', headline: '' },
  injured: {
    label: '伤病观察',
    tone: 'bad',
    description: '随队观察恢复情况；到训仍照常点名，出勤按实际记录计',
    headline: '伤病观察 · 到训照常点名',
  },
  leave: {
    label: '请假休训',
    tone: 'warn',
    description: '暂停训练，保留名单、成绩与考勤记录',
    headline: '请假休训 · 名单与成绩保留',
  },
  archived: { label: '已退出/毕业', tone: 'neutral', description: '', headline: '已退出/毕业' },
}
