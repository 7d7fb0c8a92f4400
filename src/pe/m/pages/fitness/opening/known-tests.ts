import { entryOf, type Fields, fieldsOf, mapsIn, scalarText } from '../../../../../kit/plain-data.ts'
import { type Batch, isDayBatch, type RememberedBatch } from './batches.ts'

/** A test that this phone has worked in. Where there are several, its last one comes first. */
export interface KnownTest extends RememberedBatch {
  /** The phone's first day in it. */
  since: string
  /** The classes that have gone on in no other, each with its last day here. */
  classes: Fields
}

/** More than are ever gone back to. */
const KEPT = 30

/**
 * The test that a class goes on with: its own last one, unless the phone has begun another on a later day. A class
 * that was last tested before the `earliest` day is not expected to go on. Where the phone is back in the class's own
 * test, one that it made for a single day in between was meant for others.
 */
export function testFor(
  tests: readonly KnownTest[],
  classKey: string,
  earliest: string,
): KnownTest | undefined {
  const lastDay = ({ classes }: KnownTest) => scalarText(entryOf(classes, classKey))
  const own = tests.find((test) => lastDay(test) >= earliest)
  if (!own) return tests[0]
  const isBack = own === tests[0] && !isDayBatch(own.id)
  const next = tests.find(({ id, since }) => since > lastDay(own) && !(isBack && isDayBatch(id)))
  return next ?? own
}

export function withTest(
  tests: readonly KnownTest[],
  classKey: string,
  { id, isNew }: Batch,
  today: string,
): KnownTest[] {
  const { since, classes } = tests.find((test) => test.id === id) ?? { since: today, classes: {} }
  const earlier = tests
    .filter((test) => test.id !== id)
    .map(({ classes: { [classKey]: _, ...others }, ...test }) => ({ ...test, classes: others }))
    // One that was chosen by mistake leaves no trace.
    .filter((test) => test.since < today || Object.keys(test.classes).length > 0)
  const last = { id, temporaryPending: isNew, since, classes: { ...classes, [classKey]: today } }
  return [last, ...earlier].slice(0, KEPT)
}

/** Earlier versions kept the phone's last test alone. */
export const readTests = (stored: unknown): KnownTest[] =>
  [fieldsOf(stored), ...mapsIn(fieldsOf(stored)['earlier'])]
    .map(({ id, temporaryPending, since, classes }) => ({
      id: scalarText(id),
      temporaryPending: temporaryPending === true,
      since: scalarText(since),
      classes: fieldsOf(classes),
    }))
    .filter(({ id }) => id)

export const storedTests = ([last, ...earlier]: readonly KnownTest[]): object => ({ ...last, earlier })
