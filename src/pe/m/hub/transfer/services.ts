import type { QueueItem } from '../records.ts'

/** Marks of records that went to a computer as a transfer. */
export interface TransferMarks {
  /** Whether the record still awaits delivery, judged by its receipt. */
  pending(item: QueueItem): boolean
  /** The computer that took the record over has it, as it stands now, in its books. */
  confirmed(item: QueueItem): boolean
  crossComputerMarked(item: Pick<QueueItem, 'qid'>, scope: string, destination: string): boolean
  /** The record lies before that computer, just as it stands now, for a teacher to save it there. */
  staged(item: QueueItem, scope: string, destination: string): boolean
  /** The numbers of all records that have a marker, whosever they are. */
  marked(): string[]
  /** Takes the record's marker away. */
  forget(qid: string): void
}
