import type { HalfDay } from '../../../src/kit/time/cloud-days.ts'
import { numberedTable, table } from '../ground/store.ts'

export interface Athlete {
  id: string
  schoolId: string
  name: string
  className: string
  /** The main event, such as `sprint`. */
  event: string
  initialScore: number
  status: string
  facePhotoUrl: string | null
  petType: string
  petLevel: number
  petExp: number
  combo: number
  coachComment?: string
  createdAt: number
  updatedAt: number
}

export interface Team {
  id: string
  schoolId: string
  name: string
  sport: string
  description: string
}

export interface TeamMember {
  id: string
  schoolId: string
  teamId: string
  athleteId: string
  position?: string
  jerseyNo?: string
}

export const markStatuses = ['on_time', 'late', 'absent', 'leave'] as const

/** An athlete has at most one for each half day. */
export interface Mark {
  id: string
  schoolId: string
  athleteId: string
  date: string
  session: HalfDay
  status: (typeof markStatuses)[number]
  /** Only of somebody who was checked in on the spot. */
  checkInTime: number | null
  /** When it was last entered or changed by hand. */
  modifiedAt?: number | null
  /** What it was before the first such change. */
  originalStatus?: Mark['status'] | null
}

export interface ScoreRecord {
  id: number
  schoolId: string
  athleteId: string
  /** The scored item, such as `100m`. */
  event: string
  score: number
  date: number
  groupId: string | null
  teacherId: string
  clientRecordId: string | null
}

export const athletes = table<Athlete>('athlete')
export const removals = numberedTable<{ id: number; schoolId: string; athleteId: string; removedAt: number }>(
  'removal',
)
export const teams = table<Team>('team')
export const teamMembers = table<TeamMember>('team-member')
export const marks = table<Mark>('mark')
export const records = numberedTable<ScoreRecord>('record')
