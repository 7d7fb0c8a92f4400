import * as v from 'valibot'

export interface ScoreRow {
  athleteId: string
  score: number
  /** The scored item, such as `100m`. */
  event?: string | null | undefined
  /** The day of the test, in milliseconds. */
  date?: number | null | undefined
}

export interface ScoreContent {
  athleteId: string
  score: number
  event: string | null
  date: number | null
}

export interface ScoreItem extends ScoreRow {
  clientRecordId: string
  /** What was sent under this id before and is not confirmed: the cloud may hold that. */
  previousContent?: ScoreContent
}

export type IsAnotherTest = (sent: ScoreRow, row: ScoreRow) => boolean

export type ScoreAttemptSnapshot = {
  athleteId: string
  event: string
  clientRecordId: string
  sent: ScoreContent
  last: ScoreItem
}[]

/**
 * Keeps one id for each athlete and item until the cloud has confirmed it. `prepare`, save the `snapshot`, send;
 * then `confirm`, or `reject` what certainly was not booked. After an uncertain failure do neither.
 */
export interface ScoreAttempts {
  /** A row that begins another test gets an id of its own, though what was sent before it is unconfirmed. */
  prepare(rows: readonly ScoreRow[], isAnotherTest?: IsAnotherTest): ScoreItem[]
  confirm(rows: readonly ScoreRow[]): void
  reject(rows: readonly ScoreRow[]): void
  snapshot(): ScoreAttemptSnapshot
  pending(): number
}

interface Attempt {
  clientRecordId: string
  last: ScoreItem | undefined
  /** What stood here before. */
  undo?: Attempt | undefined
}

const savedRow = {
  athleteId: v.pipe(v.string(), v.nonEmpty()),
  score: v.pipe(v.number(), v.finite()),
  event: v.nullish(v.string()),
  date: v.nullish(v.pipe(v.number(), v.safeInteger())),
}
const savedId = v.pipe(v.string(), v.regex(/^cr-[0-9a-f]{32}$/))
const savedAttempts = v.array(
  v.object({
    athleteId: v.string(),
    event: v.string(),
    clientRecordId: savedId,
    sent: v.object(savedRow),
    last: v.object({ ...savedRow, clientRecordId: savedId }),
  }),
)

export function trackScoreAttempts(newId: () => string, saved?: unknown): ScoreAttempts {
  const attempts = restore(saved ?? [])
  const sentItems = () => [...attempts.values()].flatMap(({ last }) => last ?? [])

  const newAttempt = (): Attempt => ({ clientRecordId: newId(), last: undefined })

  function prepare(row: ScoreRow, isAnotherTest: IsAnotherTest): ScoreItem {
    const before = attempts.get(keyOf(row)) ?? newAttempt()
    const startsAnew = before.last && isAnotherTest(before.last, row)
    const { clientRecordId, last } = startsAnew ? newAttempt() : before
    const repeated = last && isSameContent(last, row)
    const item = repeated
      ? last
      : { ...row, clientRecordId, ...(last && { previousContent: contentOf(last) }) }
    const undo = repeated ? undefined : { ...before, undo: undefined }
    attempts.set(keyOf(row), { clientRecordId, last: item, undo })
    return structuredClone(item)
  }

  return {
    prepare: (rows, isAnotherTest = () => false) => rows.map((row) => prepare(row, isAnotherTest)),
    confirm(rows) {
      for (const row of rows) attempts.delete(keyOf(row))
    },
    reject(rows) {
      for (const row of rows) {
        const attempt = attempts.get(keyOf(row))
        if (attempt?.undo && attempt.last && isSameContent(attempt.last, row))
          attempts.set(keyOf(row), attempt.undo)
      }
    },
    snapshot: () =>
      sentItems().map((last) => ({
        athleteId: last.athleteId,
        event: last.event ?? '',
        clientRecordId: last.clientRecordId,
        sent: contentOf(last),
        last: structuredClone(last),
      })),
    pending: () => sentItems().length,
  }
}

function restore(saved: unknown): Map<string, Attempt> {
  const unreadable = new Error('待确认成绩格式无法核对，请保留原资料')
  if (!v.is(savedAttempts, saved)) throw unreadable
  const attempts = new Map<string, Attempt>()
  for (const entry of saved) {
    const { clientRecordId, sent, last } = entry
    const agrees =
      keyOf(sent) === keyOf(entry) && last.clientRecordId === clientRecordId && isSameContent(sent, last)
    if (!agrees || attempts.has(keyOf(entry))) throw unreadable
    attempts.set(keyOf(entry), { clientRecordId, last: structuredClone(last) })
  }
  return attempts
}

function keyOf({ athleteId, event }: Pick<ScoreRow, 'athleteId' | 'event'>): string {
  return `${athleteId}|${event ?? ''}`
}

function contentOf({ athleteId, score, event = null, date = null }: ScoreRow): ScoreContent {
  return { athleteId, score, event, date }
}

/** Numbers are compared exactly; a missing item or day is the same as none. */
export function isSameContent(one: ScoreRow, other: ScoreRow): boolean {
  return JSON.stringify(contentOf(one)) === JSON.stringify(contentOf(other))
}
