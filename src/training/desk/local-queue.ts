/*
 * Gathers the two kinds of work still held on this device, score submissions and stopwatch rounds,
 * into one queue object and counts what is open in it. The two reads are guarded separately, so
 * when one throws, its list stays undefined and the other is still filled in. The counting
 * functions then work on that object without touching storage again.
 */
import { failureText } from '../../kit/text/failure-text.ts'
import type { Training } from '../create-training.ts'
import type { TrainingOwner } from '../identity/people.ts'
import type { RecordIntent } from '../records/intent.ts'
import { lapUnconfirmed, type StopwatchRound } from '../records/stopwatch-round.ts'

/** What this device holds that the cloud has not confirmed. A list that is missing could not be read. */
export interface DeskLocalQueue {
  rows?: readonly RecordIntent[]
  rounds?: readonly { key: string; draft: StopwatchRound }[]
  error: string
}

export function readLocalQueue(
  { outbox, stopwatches }: Pick<Training, 'outbox' | 'stopwatches'>,
  { userId, schoolId }: TrainingOwner,
): DeskLocalQueue {
  const queue: DeskLocalQueue = { error: '' }
  try {
    queue.rows = outbox.pendingRecordIntents()
  } catch (error) {
    queue.error = failureText(error, '本机待确认记录读取失败，原资料仍保留')
  }
  try {
    queue.rounds = stopwatches.preparedStopwatches(userId, schoolId)
  } catch {
    // Fills in only while error is still empty, so a message from the first read is kept.
    queue.error ||= '本机秒表轮次读取失败，原记录仍保留'
  }
  return queue
}

/** The laps of a round that still need the teacher. */
export function openLapsOf({ laps }: StopwatchRound): {
  unassigned: number
  unconfirmed: number
  total: number
} {
  const unassigned = laps.filter(({ athleteId }) => !athleteId).length
  const unconfirmed = laps.filter(lapUnconfirmed).length
  return { unassigned, unconfirmed, total: unassigned + unconfirmed }
}

/**
 * Rounds with 2 and 3 open laps give 5, no rounds give 0, and an unread list gives undefined.
 */
export function openLapCount({ rounds }: DeskLocalQueue): number | undefined {
  return rounds?.reduce((sum, { draft }) => sum + openLapsOf(draft).total, 0)
}

/**
 * An unread list adds 0 here, so callers must check rows and rounds before showing the sum as
 * complete.
 */
export function pendingTotal(queue: DeskLocalQueue): number {
  return (queue.rows?.length ?? 0) + (openLapCount(queue) ?? 0)
}
