import { fieldsOf, mapsIn, scalarText } from '../../../../../kit/plain-data.ts'
import type { Batch, RememberedBatch } from './batches.ts'

/** The tests that this phone has worked in, and which of them each class was in last. */
export interface KnownTests {
  /** The phone's last one first. */
  tests: readonly (RememberedBatch & { since: string })[]
  classes: readonly { key: string; id: string; day: string }[]
}

interface Days {
  today: string
  /** A class that was last tested before it is not expected to go on. */
  earliest: string
}

/** More than are ever gone back to. */
const KEPT = 30

/** The test that a class goes on with: its own last one, unless the phone has begun a new one on a later day. */
export function testFor(
  { tests, classes }: KnownTests,
  classKey: string,
  { earliest }: Days,
): RememberedBatch | undefined {
  const own = classes.find(({ key, day }) => key === classKey && day >= earliest)
  const next = own && tests.find(({ since }) => since > own.day)
  return next ?? tests.find(({ id }) => id === own?.id) ?? tests[0]
}

export function withTest(
  { tests, classes }: KnownTests,
  classKey: string,
  { id, isNew }: Batch,
  { today, earliest }: Days,
): KnownTests {
  const others = classes.filter(({ key, day }) => key !== classKey && day >= earliest)
  const since = tests.find((test) => test.id === id)?.since ?? today
  // One that was chosen by mistake leaves no trace.
  const earlier = tests.filter(
    (test) => test.id !== id && (test.since < today || others.some((other) => other.id === test.id)),
  )
  return {
    tests: [{ id, temporaryPending: isNew, since }, ...earlier].slice(0, KEPT),
    classes: [{ key: classKey, id, day: today }, ...others],
  }
}

/** Earlier versions kept the phone's last test alone. */
export function readTests(stored: unknown): KnownTests {
  const { earlier, classes } = fieldsOf(stored)
  return {
    tests: [fieldsOf(stored), ...mapsIn(earlier)].flatMap(({ id, temporaryPending, since }) =>
      id
        ? [{ id: scalarText(id), temporaryPending: temporaryPending === true, since: scalarText(since) }]
        : [],
    ),
    classes: mapsIn(classes).map(({ key, id, day }) => ({
      key: scalarText(key),
      id: scalarText(id),
      day: scalarText(day),
    })),
  }
}

export const storedTests = ({ tests: [last, ...earlier], classes }: KnownTests): object => ({
  ...last,
  earlier,
  classes,
})
