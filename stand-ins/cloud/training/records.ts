/*
 * Lists, books and deletes the results of athletes. Single and batch requests both check that the
 * athletes exist and then hand each result to book. That function adds a new record, skips one
 * already held, or updates it when the client shows it knew the stored content. holds makes both
 * comparisons.
 */
import * as v from 'valibot'
import { Refusal } from '../../common/refusal.ts'
import { type AtSchool, teacher } from '../accounts/guards.ts'
import { batchOf, id, queryNumber } from '../ground/fields.ts'
import { type Family, found, route, type World } from '../ground/route.ts'
import { requireAthletes } from './athletes.ts'
import { athletes, records, type ScoreRecord } from './tables.ts'

/**
 * Describes what a client believes is stored, and serves only for comparison. It is therefore
 * looser than a new result: the score has no lower limit, and event and date may be null.
 */
const sentBefore = v.strictObject({
  athleteId: id,
  score: v.number(),
  event: v.nullish(id),
  date: v.nullish(v.number()),
})
type Content = v.InferOutput<typeof sentBefore>

const result = v.strictObject({
  athleteId: id,
  score: v.pipe(v.number(), v.finite(), v.minValue(0)),
  event: v.optional(id),
  date: v.optional(v.pipe(v.number(), v.safeInteger(), v.minValue(Date.UTC(2000, 0, 1)))),
  groupId: v.nullish(id),
  clientRecordId: v.optional(id),
  previousContent: v.optional(sentBefore),
})
type Result = v.InferOutput<typeof result>

/**
 * countsAs doubles as the name of the counter that the batch route raises.
 */
interface Booked {
  record: ScoreRecord
  countsAs: 'count' | 'skipped' | 'updated'
}

const batch = v.strictObject({ items: batchOf(result), applyPet: v.optional(v.boolean()) })
const page = v.strictObject({
  limit: v.optional(queryNumber(1, 100)),
  offset: v.optional(queryNumber(), '0'),
})

export const recordFamily: Family = {
  name: 'records',
  routes: [
    route(
      'GET /records',
      { who: teacher, query: page },
      ({ school, query: { limit = Infinity, offset } }) => {
        // Results with the same date are ordered by id, higher first, so pages do not depend on
        // the order in the table.
        const newestFirst = school(records)
          .all()
          .sort((one, other) => other.date - one.date || other.id - one.id)
        // With 100 records, offset 50 and limit 50 reach the end and truncated is false; limit 49
        // makes it true. Without a limit the end is Infinity, which is never truncated.
        return {
          data: newestFirst.slice(offset, offset + limit),
          truncated: offset + limit < newestFirst.length,
        }
      },
    ),

    route('POST /records', { who: teacher, body: result }, (call) => {
      requireAthletes(call.school, [call.body])
      const { record } = book(call, call.body)
      return { id: record.id, data: record }
    }),

    route('POST /records/batch', { who: teacher, body: batch }, (call) => {
      // Checks the athletes of the whole batch before the first result is booked.
      requireAthletes(call.school, call.body.items)
      const counts = { count: 0, skipped: 0, updated: 0 }
      for (const item of call.body.items) counts[book(call, item).countsAs] += 1
      return counts
    }),

    route('DELETE /records/:id', { who: teacher }, ({ school, params }) => {
      school(records).remove(found(school(records).get(params.id), '这条成绩不存在').id)
      return {}
    }),
  ],
}

/** A result that is known by its client's id changes only when the client knows what the cloud holds. */
function book(call: AtSchool & World, item: Result): Booked {
  const { school, account, now } = call
  const { athleteId, score, clientRecordId, previousContent } = item
  // Client ids are matched within one teacher's records. A result without an id has undefined
  // here, while records store null, so it matches nothing and is added as new.
  const known = school(records).find(
    (row) => row.teacherId === account.id && row.clientRecordId === clientRecordId,
  )
  // A missing event falls back to the athlete's own, then to an empty text. A missing date keeps
  // that of the known record, or becomes now for a new one.
  const event = item.event ?? school(athletes).get(athleteId)?.event ?? ''
  const content = { athleteId, event, score, date: item.date ?? known?.date ?? now }
  if (!known) {
    const origin = {
      groupId: item.groupId ?? null,
      teacherId: account.id,
      clientRecordId: clientRecordId ?? null,
    }
    return { countsAs: 'count', record: school(records).add({ ...content, ...origin }) }
  }
  // Covers a client that sends the same result again, and comes first so that a repeated change is
  // skipped even though its previousContent is out of date.
  if (holds(known, item)) return { countsAs: 'skipped', record: known }
  // If the cloud holds 15.2 and the client changes 15.2 to 14.9, the record is updated in place
  // and keeps its id and origin. If the cloud holds 15.0 by then, the request is refused as a
  // conflict.
  if (previousContent && holds(known, previousContent)) {
    return { countsAs: 'updated', record: school(records).put({ ...known, ...content }) }
  }
  throw new Refusal(409, 'RECORD_CONFLICT', '云端这条成绩已是其他内容，整批未入账')
}

/** An item or a date that the client left out was the cloud's to choose. */
function holds(record: ScoreRecord, { athleteId, score, event, date }: Content): boolean {
  return (
    record.athleteId === athleteId &&
    record.score === score &&
    record.event === (event ?? record.event) &&
    record.date === (date ?? record.date)
  )
}
