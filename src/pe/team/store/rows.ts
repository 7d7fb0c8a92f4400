/*
 * Describes the rows of the team pages and says which field is the key of each database store.
 * TeamRows ties a store's name to its row type, and StoreName follows from it, so a new store
 * starts with an entry there and the compiler then asks for its key in KEY_FIELDS.
 */
import { entryOf } from '../../../kit/plain-data.ts'
import type { TeamResult } from '../results.ts'

/** The computer's team pages keep further members in every row; they pass through untouched. */
interface Open {
  [more: string]: unknown
}

export interface TeamEntry extends Open {
  team_id: string
  name?: string
  sport?: string
}

export interface TeamMemberRow extends Open {
  member_id: string
  team_id?: string
  name?: string
  grade?: number
  class_text?: string
  status?: string
}

export interface TeamIndex {
  teams: TeamEntry[]
  members: TeamMemberRow[]
}

export interface TeamRecord extends TeamResult, Open {
  team_id?: string
  session_id?: string | null
  is_pb?: boolean
  created_at?: string
}

/**
 * In the database a result has an id; a TeamRecord may still lack one until addRecord fills it in.
 */
export type StoredRecord = TeamRecord & { record_id: string }

export interface TeamAttendanceRow extends Open {
  attend_id: string
  member_id: string
  team_id?: string
  /** Empty for a row that was recorded by date only. */
  session_id?: string
  date?: string
  status: string
  source?: string
  leave_id?: string
}

export interface TeamSessionRow extends Open {
  session_id: string
  team_id: string
  date: string
  status?: string
}

export interface TeamRows {
  records: StoredRecord
  attendance: TeamAttendanceRow
  sessions: TeamSessionRow
  honors: Open & { honor_id: string }
}

export type StoreName = keyof TeamRows

/**
 * Applied when a store is created: addStores skips stores that exist, so a changed key here does
 * not reach them.
 */
const KEY_FIELDS: Readonly<Record<StoreName, string>> = {
  records: 'record_id',
  attendance: 'attend_id',
  sessions: 'session_id',
  honors: 'honor_id',
}

export const STORES = Object.keys(KEY_FIELDS) as StoreName[]

export const keyOf = (storeName: string): string => entryOf<string>(KEY_FIELDS, storeName) ?? 'id'
