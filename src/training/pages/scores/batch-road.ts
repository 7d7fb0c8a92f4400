import { describeMissingAthletes } from '../../api/endpoints/removed-athletes.ts'
import type { Current } from '../../identity/people.ts'
import type { PageServices } from '../../page-kit/services.ts'
import { describeRecordFailure } from '../../records/record-failure.ts'
import { scoreOutcome } from '../../records/records-api.ts'
import type {
  IsAnotherTest,
  ScoreAttemptSnapshot,
  ScoreAttempts,
  ScoreItem,
  ScoreRow,
} from '../../records/score-attempts.ts'
import type { Changes } from '../../vault/contents.ts'
import { settleWithDrafts } from './booked-drafts.ts'

export type BatchServices = Pick<
  PageServices,
  'vault' | 'store' | 'navigation' | 'overlays' | 'recordsApi' | 'classifyMissingAthletes'
>

/** One press of a save button, and the page's draft as far as the road needs it. */
export interface Batch {
  rows: readonly ScoreRow[]
  attempts: ScoreAttempts
  isAnotherTest?: IsAnotherTest
  /** Once this is false the outcome is dropped without a word. */
  live: Current
  /** Once this is false another page may have the draft, and this one no longer writes it. */
  ownsDraft: Current
  /** What the coach can edit at this moment; each value stays the same one until it is edited. */
  typed(): readonly unknown[]
  /** Writes the draft as it stands, with all attempts; `more` goes into the same write. */
  writeDraft(more?: Changes): void
  /** Writes the draft without what was sent, and with these attempts. */
  writeEmptied(attempts: ScoreAttemptSnapshot): void
  /** A last check when the draft is safe; it stops the batch by failing. */
  beforeSending?: () => Promise<void>
  /** The cloud has the rows. */
  onReceipt?: () => void
  /** The draft is safe without the rows and nothing was typed meanwhile: the page empties their fields. */
  onEmptied(): void
  /** The toast for this many booked rows, of which so many had been booked before. */
  savedText(booked: number, skipped: number): string
  /** Who is meant when the cloud refuses for a missing athlete and names nobody. */
  athleteId?: string
}

export interface BatchFailure {
  message: string
  /** About the athletes for whom the cloud refused it. */
  lines: readonly string[]
}

/** `keepDraft`: the rows are booked, but the coach has typed on, so all inputs stay. */
export type BatchOutcome = { keepDraft: boolean; failure?: undefined } | { failure: BatchFailure }

const MOST_REWRITES = 5
const TOAST_LENGTH = 40

/** Sends rows so that neither a failure nor a closed app loses one or books it twice. It toasts the outcome. */
export async function sendBatch(services: BatchServices, batch: Batch): Promise<BatchOutcome | undefined> {
  const { vault, store, overlays } = services
  const { attempts, live } = batch
  const atPress = batch.typed()
  try {
    batch.writeDraft()
    await vault.flushTrainingStorage()
    if (live()) await batch.beforeSending?.()
    if (!live()) return undefined

    const items = attempts.prepare(batch.rows, batch.isAnotherTest)
    const receipt = await submit(services, batch, items)
    if (!live()) return undefined
    if (!receipt.success) throw new Error('云端没有确认这批成绩，请重试')
    batch.onReceipt?.()

    const keepDraft = batch.ownsDraft() && (await rewriteDraft(services, batch, atPress))
    await store.fetchAthletes(true)
    if (!live()) return undefined
    const { saved, skipped } = scoreOutcome(receipt, items.length)
    overlays.toast(batch.savedText(saved + skipped, skipped), 'success')
    if (keepDraft) overlays.toast('已保存提交时成绩，当前修改还未保存')
    return { keepDraft }
  } catch (error) {
    if (!live()) return undefined
    const failure = await explain(services, batch, error)
    if (!live()) return undefined
    overlays.toast(failure.message.slice(0, TOAST_LENGTH))
    return { failure }
  }
}

/**
 * The stored draft calls rows sent for exactly as long as their submission waits, whenever the app is closed or the
 * page left. Called so for longer, they would be replaced by the next test; and the cloud refuses a correction of
 * something that it never got.
 */
async function submit(services: BatchServices, batch: Batch, items: readonly ScoreItem[]) {
  const { rows, attempts, ownsDraft } = batch
  let isStored = false
  function assertOwn(): void {
    if (!ownsDraft()) throw new Error('当前成绩页已变化，原输入保留，请返回核对')
  }
  try {
    return await services.recordsApi.batch(items, true, {
      discardRejected: true,
      store(changes) {
        assertOwn()
        batch.writeDraft(changes)
        isStored = true
      },
      settle: settleWithDrafts(services, items),
      discard(changes) {
        assertOwn()
        attempts.reject(rows)
        batch.writeDraft(changes)
      },
    })
  } catch (error) {
    if (!isStored) attempts.reject(rows)
    throw error
  }
}

/** Writes until the inputs have stood still during a write. True when they are no longer those of the press. */
async function rewriteDraft({ vault }: BatchServices, batch: Batch, atPress: readonly unknown[]) {
  const { rows, attempts } = batch
  const isStill = (earlier: readonly unknown[]) => batch.typed().every((value, at) => value === earlier[at])
  const isUnsent = ({ athleteId, event }: ScoreAttemptSnapshot[number]) =>
    !rows.some((row) => row.athleteId === athleteId && row.event === event)

  for (let write = 0; write < MOST_REWRITES; write++) {
    const written = batch.typed()
    const changed = !isStill(atPress)
    if (changed) batch.writeDraft()
    else batch.writeEmptied(attempts.snapshot().filter(isUnsent))
    await vault.flushTrainingStorage()
    if (!isStill(written) && batch.ownsDraft()) continue
    if (changed || !isStill(written)) return true
    // In one step: a key between the two would store the sent scores again, without their ids.
    attempts.confirm(rows)
    batch.onEmptied()
    return false
  }
  throw new Error('本机草稿仍在变化，原输入保留；请稍候重试')
}

async function explain(services: BatchServices, batch: Batch, error: unknown): Promise<BatchFailure> {
  const { kind, message, athleteIds } = describeRecordFailure(error)
  if (kind !== 'removed' && kind !== 'foreign') return { message, lines: [] }
  // The new roster will not know their names any more.
  const known = services.store.athletes.peek()
  await services.store.fetchAthletes(true)
  const meant = athleteIds.length === 0 && batch.athleteId ? [batch.athleteId] : athleteIds
  const missing = await services.classifyMissingAthletes(meant)
  const nameOf = (id: string) => known.find((athlete) => athlete.id === id)?.name ?? '该学员'
  return { message, lines: describeMissingAthletes(missing, nameOf) }
}
