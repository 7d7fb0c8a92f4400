import * as v from 'valibot'
import { cloudDay, dayBoundsOf } from '../../../src/kit/time/cloud-days.ts'

/** Trimmed, not empty, and no longer than this. */
export const text = (most: number) => v.pipe(v.string(), v.trim(), v.nonEmpty(), v.maxLength(most))

export const id = text(128)

/** A YYYY-MM-DD that the calendar has. */
export const day = v.pipe(
  v.string(),
  v.check((value) => cloudDay(dayBoundsOf(value)?.start ?? 0) === value),
)

/** A whole number in a query. */
export const queryNumber = (least = 0, most = Number.MAX_SAFE_INTEGER) =>
  v.pipe(v.string(), v.digits(), v.transform(Number), v.minValue(least), v.maxValue(most))

/** The rows of one write. */
export const batchOf = <Item extends v.GenericSchema>(item: Item, most = 500) =>
  v.pipe(v.array(item), v.nonEmpty(), v.maxLength(most))
