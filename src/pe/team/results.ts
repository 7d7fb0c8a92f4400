import { textOf } from '../../kit/plain-data.ts'
import { eventOf } from './events.ts'

/** What the personal-best rules read of a result. */
export interface TeamResult {
  record_id?: string | undefined
  member_id?: string | undefined
  event?: string | undefined
  /** Milliseconds, centimetres or metres, by event. */
  raw_value?: number | null | undefined
  /** Its first ten characters are the result's day. */
  date?: string | undefined
  /** The round within the day, from 1. */
  attempt?: number | null | undefined
  /** Set for the result of a competition. */
  comp_id?: string | null | undefined
  comp_name?: string | null | undefined
  source?: string | null | undefined
}

/** A result that takes part in personal bests. */
export type Eligible<Result extends TeamResult> = Result & { raw_value: number }

export type CodedError = Error & { code: string }

export const codedError = (code: string, message: string): CodedError =>
  Object.assign(new Error(message), { code })

export const dayOf = (date: unknown): string => textOf(date).slice(0, 10)

function hasInvalidTime(record: TeamResult | null | undefined): boolean {
  if (eventOf(record?.event)?.kind !== 'time') return false
  const value = record?.raw_value
  return !(typeof value === 'number' && Number.isFinite(value) && value > 0)
}

/** The refusal of a time that is no finite number above zero; null for every other record. */
export const recordTimeError = (record: TeamResult | null | undefined): CodedError | null =>
  hasInvalidTime(record) ? codedError('record_time_invalid', '计时成绩必须大于0，且为有限数值') : null

/** An older time of 0 seconds stays stored, but must never hold the top place against every real result. */
export const pbEligible = <Result extends TeamResult>(
  record: Result | null | undefined,
): record is Eligible<Result> => record?.raw_value != null && !hasInvalidTime(record)

/** Of one event, or of all. */
export const invalidTimeRecords = <Result extends TeamResult>(
  records: readonly Result[],
  eventKey?: string,
): Result[] =>
  records.filter(
    (record) =>
      record?.raw_value != null && (!eventKey || record.event === eventKey) && hasInvalidTime(record),
  )

/** The results of the event that count, in their order. */
export const eligibleIn = <Result extends TeamResult>(records: readonly Result[], eventKey: unknown) =>
  records.filter((record): record is Eligible<Result> => pbEligible(record) && record.event === eventKey)

/** By date, then by attempt; otherwise as they were given. */
export function inTimeOrder<Result extends TeamResult>(records: readonly Result[]): Result[] {
  return [...records].sort((a, b) => {
    const [first, second] = [textOf(a.date), textOf(b.date)]
    if (first !== second) return first < second ? -1 : 1
    return (a.attempt || 1) - (b.attempt || 1)
  })
}
