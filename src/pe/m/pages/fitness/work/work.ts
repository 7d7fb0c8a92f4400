import type { SubmitMeta } from '../../../hub/records.ts'
import type { NumberedRecord } from '../../../recording/sending/hand-over.ts'

/** One result. Rows stand in the order in which they were recorded, which for a run is the order of finishing. */
export interface FitnessLap {
  project: string
  /** In the item's stored unit. */
  raw: number
  text: string
  source: 'manual' | 'timer'
  names: readonly string[]
  /** Keys of the students who share it. */
  ids: readonly string[]
  assigned: boolean
  needsReview: boolean
  /** Its clock went on after a pause. */
  resumed?: boolean
  unknown: boolean
  /** The student whose earlier result the teacher has agreed to replace by this one. */
  retestOf?: string
  /** The computer's value that the teacher saw when agreeing. */
  expectedRaw?: number | string
  roundId?: string
  lane?: number | null
}

export interface ItemResult {
  raw: number
  mobile_needs_review: boolean
  expected_raw?: number | string
}

/** One student in a message to the computer. */
export interface FitnessSubmissionRecord {
  student_uid: string
  name: string
  class_text: string
  classId: string
  gender: 0 | 1 | 2
  grade: number | string
  items: Record<string, ItemResult>
}

/** A message that has its number, until the outbox has it and its students are marked. */
export interface Outgoing extends NumberedRecord<object> {
  meta: SubmitMeta
  /** Where the marks of its class, batch and item are kept. */
  marksKey: string
  /** The values that it carries, by student. */
  results: Readonly<Record<string, number>>
  /** The records that hold the earlier results of retested students, by student. */
  replaces: Readonly<Record<string, string>>
  /** It asks the computer to delete this student's result. */
  deletes?: string
}

export interface TestingPlan {
  groupSize: number
  /** -1: the whole class. */
  groupIndex: number
  testOrder: 'number' | 'roster'
  testGender: 'all' | 'male' | 'female'
}

/** What a draft was made for. */
export interface WorkStamp {
  taskRevision: number | null
  taskRuleFingerprint: string | null
  /** The sorted keys of the roster. */
  ids: readonly string[]
  grade: number | null
  /** When it was last worked on. */
  day: string
}

/** The draft of one class, batch, item and task. */
export interface Work extends WorkStamp, TestingPlan {
  /** Follows from the assigned rows, and is never changed by itself. */
  pending: Readonly<Record<string, FitnessSubmissionRecord>>
  laps: readonly FitnessLap[]
  /** Times of earlier heats that are no results. Each stays until its runner has one, or the teacher takes it out. */
  toRepeat: readonly FitnessLap[]
  timedRoundId: string
  /** The latest round of which rows have been submitted. */
  submittedRoundId: string
  /** A typed time that was taken, and is no row yet. */
  manualRaw: string | null
  manualText: string
  /** The student whose turn it is, or empty. */
  manualStudentKey: string
  retestKey: string
  /** Whose turn it was before a retest; null while there is none. */
  interruptedKey: string | null
  /** Lane number to student. */
  lanes: Readonly<Record<string, string>>
  lanesFrozen: boolean
  outgoing: readonly Outgoing[]
  /** Drafts of earlier rosters whose work is in this one, and which may not be gone yet. */
  carriedFrom: readonly string[]
}

const GROUP_SIZES = [1, 4, 6, 7, 8]

export const NO_INPUT = { manualText: '', manualRaw: null } as const
export const NOBODYS_TURN = { manualStudentKey: '', retestKey: '', interruptedKey: null } as const
export const NO_LANES = { lanes: {}, lanesFrozen: false } as const

export const groupSizeOf = (value: unknown): number =>
  GROUP_SIZES.includes(Number(value)) ? Number(value) : 8

export function freshWork(stamp: WorkStamp): Work {
  return {
    ...stamp,
    pending: {},
    laps: [],
    toRepeat: [],
    timedRoundId: '',
    submittedRoundId: '',
    ...NO_INPUT,
    ...NOBODYS_TURN,
    groupSize: 8,
    groupIndex: -1,
    testOrder: 'number',
    testGender: 'all',
    ...NO_LANES,
    outgoing: [],
    carriedFrom: [],
  }
}

export const hasInput = ({ manualText, manualRaw }: Work): boolean =>
  manualText.trim() !== '' || manualRaw !== null

/** It holds results that have no number yet. */
export const hasResults = (work: Work): boolean =>
  work.laps.length > 0 || hasInput(work) || Object.keys(work.pending).length > 0

/** Something would be lost with it. */
export const hasRows = (work: Work): boolean => hasResults(work) || work.toRepeat.length > 0

/** A result is still waiting for its student. */
export const hasUnassignedScore = (work: Work): boolean =>
  hasInput(work) || work.laps.some(({ assigned }) => !assigned)
