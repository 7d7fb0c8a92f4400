import type { QuickRosterEntry } from './roster.ts'

/** The student of a command, or the name as it was said while nobody is known to be meant. */
export type StudentSlot =
  { status: 'ok'; student: QuickRosterEntry } | { status: 'none' | 'ambiguous'; raw: string }

export type AttendanceStatus = '到' | '缺勤' | '迟到' | '请假'

export interface TimerAction {
  type: 'timer'
  mode: 'stopwatch' | 'countdown' | 'interval' | 'fitness'
  /** The fitness item. */
  k?: string
  label: string
  href: string
}

export interface ClassPointsAction {
  type: 'classpoints'
  className: string
  classId: string
  delta: number
  headcount: number
  /** Sorted; compared with the roster again before anything is written. */
  memberUids: string[]
}

export type StudentAction = { student: StudentSlot } & (
  | { type: 'leave'; days: number; date: string; endDate: string }
  | { type: 'attendance'; status: AttendanceStatus; reason: string; date: string }
  | { type: 'peadapt'; word: string; date: string }
  | { type: 'behavior'; delta: number; reason: string }
  | { type: 'growth'; dir: '进步' | '退步'; project: string; date?: string }
)

/** What a sentence asks for. */
export type QuickAction = TimerAction | ClassPointsAction | StudentAction

/** What the teacher reads before anything is written. */
export interface ConfirmCard {
  title: string
  lines: string[]
}

/** Plain data throughout: a parked command is stored as JSON. */
export type QuickCommand = QuickAction & { confirm: ConfirmCard }

/** A sentence that was understood but for its student, whom the teacher picks by hand. */
export interface QuickPending {
  id: string
  text: string
  rawName: string
  cmd: QuickCommand
  /** Those who share the name; empty when the whole roster is to choose from. */
  candidates: QuickRosterEntry[]
}

export type ParseResult =
  | { ok: true; cmd: QuickCommand }
  | { ok: false; reason: 'no_student' | 'ambiguous'; pending: QuickPending }
  | { ok: false; reason: 'empty' | 'no_match' | 'class_identity' | 'ambiguous_class'; hint: string[] }
