/*
 * Turns attendance records into the marks that the check-in page shows, and marks into standings,
 * labels and counts. The functions keep no state: marksOf builds one map by athlete through
 * fromRecord, and an athlete who is missing from it reads as unmarked in the standing, the label
 * and the tally. Beside these, visibleAthletes picks who is on screen and referenceLine words an
 * athlete's best scores.
 */
import { entryOf, listOf } from '../../../../kit/plain-data.ts'
import type { AttendanceRecord } from '../../../api/endpoints/attendance.ts'
import { formatScore } from '../../../catalogue/scores.ts'
import { THRESHOLD_REFERENCE_ITEMS } from '../../../catalogue/sports.ts'
import { findSubEvent } from '../../../catalogue/sub-events.ts'
import { timeStrUtc8 } from '../../../catalogue/utc8-dates.ts'
import type { Athlete } from '../../../store/state.ts'
import type { SessionRecords } from '../records.ts'

export type AttendanceMark =
  | { status: 'leave' | 'absent' }
  | {
      status: 'signed'
      time: number | null
      late: boolean
      /** Entered afterwards: nobody saw the athlete arrive. */
      manual: boolean
    }

/** By athlete. Who has none is unmarked. */
export type Marks = ReadonlyMap<string, AttendanceMark>

export type Standing = 'present' | 'late' | 'leave' | 'absent' | 'unmarked'

/** The corrections that this page offers, with their words. */
export const CORRECTIONS = { on_time: '已到', leave: '请假', absent: '没到' } as const

export type Correction = keyof typeof CORRECTIONS

/** None for a status that this version does not know. */
export function fromRecord({
  status,
  checkInTime,
  modifiedAt,
  date,
}: AttendanceRecord): AttendanceMark | undefined {
  if (status === 'leave' || status === 'absent') return { status }
  if (status !== 'on_time' && status !== 'late') return undefined
  // Manual needs both a later change and no check-in time: with modifiedAt set and a check-in at
  // 07:25, the time stays and the mark is not manual. Without either field, the record's own date
  // serves as the time.
  const manual = Boolean(modifiedAt) && checkInTime == null
  return { status: 'signed', time: checkInTime ?? (manual ? null : date), late: status === 'late', manual }
}

/**
 * A correction to present has no time and is never late, and labelOf gives it the words 已签到（补录）.
 */
export function fromCorrection(status: Correction): AttendanceMark {
  return status === 'on_time' ? { status: 'signed', time: null, late: false, manual: true } : { status }
}

export function marksOf(records: SessionRecords): Marks {
  return new Map(
    [...records].flatMap(([athleteId, record]) => {
      const mark = fromRecord(record)
      return mark ? [[athleteId, mark] as const] : []
    }),
  )
}

export function standingOf(mark: AttendanceMark | undefined): Standing {
  // Leave and absent carry the same names in both types, so they pass through unchanged.
  if (mark?.status !== 'signed') return mark?.status ?? 'unmarked'
  return mark.late ? 'late' : 'present'
}

export function labelOf(mark: AttendanceMark | undefined): string {
  if (!mark) return '待打卡'
  if (mark.status !== 'signed') return mark.status === 'leave' ? '请假' : '缺勤'
  const word = mark.late ? '迟到' : '已签到'
  if (mark.manual) return `${word}（补录）`
  return mark.time ? `${word} ${timeStrUtc8(mark.time)}` : word
}

export function tally(athletes: readonly Athlete[], marks: Marks): Record<Standing, number> {
  const counts = { present: 0, late: 0, leave: 0, absent: 0, unmarked: 0 }
  for (const { id } of athletes) counts[standingOf(marks.get(id))]++
  return counts
}

/** Without members, the whole school; `all` is every event. */
export function visibleAthletes(
  athletes: readonly Athlete[],
  memberIds: readonly string[] | undefined,
  event: string,
): Athlete[] {
  // Undefined lets everyone through, but an empty list makes an empty set and lets nobody through.
  const members = memberIds && new Set(memberIds)
  return athletes.filter(
    (athlete) => (members?.has(athlete.id) ?? true) && [athlete.event, 'all'].includes(event),
  )
}

/** Such as 100米 14.80秒 · 200米 --. */
export function referenceLine({ event, eventPbs }: Athlete): string {
  const bestIn = (key: string) => {
    const item = findSubEvent(key)
    // A missing best becomes 0, and 0 is shown as --.
    const best = entryOf(eventPbs, key) ?? 0
    return `${item?.label ?? key} ${best > 0 ? formatScore(best, item?.unit || '秒') : '--'}`
  }
  return listOf(THRESHOLD_REFERENCE_ITEMS[event]).map(bestIn).join(' · ')
}
