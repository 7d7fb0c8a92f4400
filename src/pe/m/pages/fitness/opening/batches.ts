import { mapsIn } from '../../../../../kit/plain-data.ts'
import type { HubConfig } from '../../../hub/records.ts'

/** The test that results are written to. */
export interface Batch {
  id: string
  /** The phone makes it; the computer does not list it yet. */
  isNew: boolean
  round: string
  /** Locked, or no longer offered: nothing is recorded until another one is chosen. */
  unavailable?: boolean
}

export interface BatchOffer extends Batch {
  label: string
}

/** The batch that the teacher worked on last. */
export interface RememberedBatch {
  id: string
  temporaryPending: boolean
}

export interface BatchSources {
  config: HubConfig
  today: string
  remembered: RememberedBatch | undefined
  /** Day batches of which this class still has results in a draft. */
  unfinished: readonly string[]
}

export interface BatchMeta {
  school_year: string
  term: number
  round: string
}

const DAY_BATCH = /^m-(\d{4})-(\d{2})-(\d{2})$/

export const dayBatchId = (date: string): string => `m-${date}`

export const isDayBatch = (id: string): boolean => DAY_BATCH.test(id)

/** The computer's batches, the locked ones too. */
export function computerBatches(config: HubConfig): (BatchOffer & { locked: boolean })[] {
  const rows = mapsIn(config['fitnessBatches'])
  return rows
    .filter((row) => row['batch_id'])
    .map(({ batch_id, locked, round, school_year, term }) => {
      const half = ['', ' 上', ' 下'][Number(term)] ?? ''
      return {
        id: String(batch_id),
        isNew: false,
        round: String(round ?? ''),
        locked: Boolean(locked),
        label: `${round || '体测'}${school_year ? ` · ${school_year}${half}` : ''}`,
      }
    })
}

/** Not on offer any more, but a class may have left results there. */
export const lockedBatches = (config: HubConfig): BatchOffer[] =>
  computerBatches(config)
    .filter(({ locked }) => locked)
    .map((batch) => ({ ...batch, unavailable: true }))

/** The batch that a test without a task opens with, and those that the teacher may change to. */
export function chooseBatch(
  { config, today, remembered, unfinished }: BatchSources,
  asked: string,
): { batch: Batch; offers: BatchOffer[] } {
  const listed = computerBatches(config)
  const isListed = (id: string) => listed.some((batch) => batch.id === id)
  const todays = dayBatchId(today)
  const last = remembered && isOfSameTerm(remembered.id, todays) ? remembered.id : ''
  const wanted = asked || last || todays
  const wasRemembered = wanted === remembered?.id

  const continued = new Set(unfinished)
  const mayGoOn = remembered?.temporaryPending && isDayBatch(remembered.id)
  if (mayGoOn && (!asked || wasRemembered)) continued.add(remembered.id)
  // The computer had today's batch and has it no more: making it anew would go against that.
  const todayIsGone = wasRemembered && wanted === todays && !continued.has(todays)
  const own = [...[...continued].filter((id) => id !== todays), ...(todayIsGone ? [] : [todays])]
    .filter((id) => !isListed(id))
    .map((id) => ({
      id,
      isNew: true,
      round: '',
      label: id === todays ? '今日新建 · 临时登记' : phoneBatchMeta(id).round,
    }))

  const offers = [...own, ...listed.filter(({ locked }) => !locked)]
  const batch = offers.find(({ id }) => id === wanted)
  return { batch: batch ?? { id: wanted, isNew: false, round: '', unavailable: true }, offers }
}

/** School year, term and name of a batch that the phone makes, from the day in its id. */
export function phoneBatchMeta(id: string, round = ''): BatchMeta {
  const [year, month = 0, day] = DAY_BATCH.exec(id)?.slice(1).map(Number) ?? []
  if (year === undefined) return { school_year: '', term: 1, round: round || '手机登记' }
  const first = month >= 8 ? year : year - 1
  return {
    school_year: `${first}-${first + 1}`,
    term: month >= 2 && month <= 7 ? 2 : 1,
    round: `手机登记 ${month}月${day}日`,
  }
}

/** A class is tested over several lessons, but not from one term into the next. */
function isOfSameTerm(id: string, todays: string): boolean {
  const [batch, today] = [phoneBatchMeta(id), phoneBatchMeta(todays)]
  return !isDayBatch(id) || (batch.school_year === today.school_year && batch.term === today.term)
}

/** What a teacher should know of the batch before recording; empty when nothing. */
export function batchWarning(batch: Batch, offers: readonly Batch[]): string {
  if (batch.unavailable) return '上次的测试已不可用。请点上方重新选择，原草稿仍然保留。'
  return batch.isNew && offers.some(({ isNew }) => !isNew) ? '继续学校体测？请在上方选择对应的测试。' : ''
}
