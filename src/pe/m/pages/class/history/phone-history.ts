/*
 * Keeps a short list of handed-over scores per class in the form drafts and offers it as a signal.
 * Additions and other edits go through change, which reads the stored list, trims it, writes it
 * and only then updates the signal. What is read back is filtered first, so entries of an unknown
 * shape do not reach the pages.
 */
import { computed, type ReadonlySignal, signal } from '@preact/signals'
import type { Env } from '../../../../../kit/env/env.ts'
import type { SubmitResult } from '../../../hub/records.ts'
import type { FormDrafts } from '../../../shell/drafts/store.ts'
import { isCorrection, rawOf } from '../records/operations.ts'
import type { ClassScoreOperation } from '../test/class-test.ts'

/** A score that left a test of this class, as the phone remembers it. */
export interface HistoryEntry {
  date: string
  project: string
  unit: string
  status: string
  qid: string
  destination: string
  correction: boolean
  scores: { name: string; score: number; uid: string }[]
  /** The request to strike it that the computer has not answered. */
  voidQid?: string
  /** From versions that took every request for granted. */
  voidedAt?: string
}

export interface PhoneHistory {
  /** Oldest first. */
  readonly entries: ReadonlySignal<readonly HistoryEntry[]>
  /** Remembers a score that was handed over. A history that cannot be kept harms no score. */
  add(student: { name: string; uid: string }, operation: ClassScoreOperation, reply: SubmitResult): void
  /** False when the change could not be kept. */
  change(next: (entries: readonly HistoryEntry[]) => readonly HistoryEntry[]): boolean
}

const MOST_ENTRIES = 50
/**
 * isEntry accepts just these texts, so rewording one would make entries already stored under it
 * disappear. add writes the first three; earlier is only recognised on reading.
 */
const STATUS = {
  computer: '电脑已接收',
  local: '已存本机未配对',
  waiting: '已存本机待核对原电脑',
  earlier: '已存本机待补传',
}

export function openHistory(
  { local }: Pick<Env, 'local'>,
  drafts: FormDrafts,
  { id, scope }: { id: string; scope: string },
): PhoneHistory {
  const kind = 'class-history'
  const read = () => entriesIn(drafts.read(kind, id, scope))
  const entries = signal(read())
  const change: PhoneHistory['change'] = (next) => {
    try {
      // Starts from the stored list rather than the signal, so that an entry another page has
      // written is not lost. With 50 entries kept, adding one drops the oldest.
      const kept = next(read()).slice(-MOST_ENTRIES)
      drafts.write(kind, id, { version: 1, entries: kept }, scope)
      // Reached only when the write did not throw, so the signal never shows a change that was not
      // kept.
      entries.value = kept
      return true
    } catch {
      return false
    }
  }
  local.onChange(({ key }) => {
    // Other drafts share the same storage, so only a change under this key is worth reading again.
    if (key === drafts.key(kind, id, scope)) entries.value = read()
  })
  return {
    entries: computed(() => entries.value),
    change,
    add({ name, uid }, operation, reply) {
      const { qid, binding, payload } = operation
      // The destination in the reply wins over the one the operation was bound to.
      const destination = reply.destination ?? binding.destination
      const status = !reply.queued ? STATUS.computer : destination === 'local' ? STATUS.local : STATUS.waiting
      const { date, projectName: project, unit } = payload
      const scores = [{ name, score: rawOf(operation), uid }]
      const correction = isCorrection(operation)
      const entry = { date, project, unit, status, qid, destination, correction, scores }
      // Drops an earlier entry with the same qid, so handing a score over twice leaves one entry,
      // now the newest.
      change((earlier) => [...earlier.filter((one) => one.qid !== qid), entry])
    },
  }
}

function entriesIn(stored: unknown): HistoryEntry[] {
  // Object() turns a missing draft into an empty object, which has no version and so gives an
  // empty list.
  const { version, entries } = Object(stored) as { version?: unknown; entries?: unknown }
  return version === 1 && Array.isArray(entries) ? entries.filter(isEntry).slice(-MOST_ENTRIES) : []
}

function isEntry(value: unknown): value is HistoryEntry {
  // qid and destination are not checked here, so a reader must cope without them, as historyStatus
  // does.
  const { voidedAt, date, project, unit, status, scores } = Object(value) as Partial<HistoryEntry>
  return (
    !voidedAt &&
    [date, project, unit].every((text) => typeof text === 'string') &&
    Object.values(STATUS).includes(status ?? '') &&
    Array.isArray(scores) &&
    scores.every(({ name, score }) => typeof name === 'string' && Number.isFinite(score))
  )
}
