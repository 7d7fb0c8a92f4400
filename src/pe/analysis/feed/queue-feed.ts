/*
 * Turns the messages that wait in the outbox into one feed. Each item is first checked against the
 * binding, then handed by its type to a reader that writes into the shared feed and returns how
 * much it skipped. Fitness and term-end messages are joined by batch and student, entrance records
 * by version, and team messages are kept one by one. Because later items write over earlier ones,
 * the order that `readOutbox` gives decides which result stays.
 */
import {
  type Fields,
  fieldsOf,
  isBlank,
  isMap,
  isSet,
  listOf,
  setEntry,
  textOf,
} from '../../../kit/plain-data.ts'
import { emptyFeed } from './empty-feed.ts'
import type {
  AnalysisFeed,
  FeedAbsentee,
  FeedFinalBatch,
  FeedStudent,
  FeedTeamRecordPayload,
  FeedVersion,
} from './feed.ts'
import {
  joinClass,
  joinFitnessRecord,
  noteSources,
  sameStudentIn,
  stableId,
  withVersion,
} from './join-rows.ts'
import { type OutboxItem, type OutboxStorage, readOutbox } from './outbox-items.ts'

/**
 * Limits the reading to one owner. Without a binding, items of every owner and for every computer
 * are read.
 */
export interface QueueBinding {
  ownerScope: string
  /** When it is given, only what waits for this computer is read. */
  destination?: string
}

export interface QueueFeedSummary {
  fitnessBatches: number
  finalBatches: number
  entranceRecords: number
  teamRecordPayloads: number
  teamAttendPayloads: number
  /** Items of other types, and items and rows that lack what is needed. */
  skipped: number
  /**
   * Whole items, not rows. An item is counted here or under `otherComputer`, never under both.
   */
  otherOwner: number
  /**
   * Stays 0 unless the binding names a destination.
   */
  otherComputer: number
}

/** Takes a message into the feed and gives the number of things that it had to skip. */
type Reader = (feed: AnalysisFeed, item: OutboxItem) => number

const READERS = new Map<unknown, Reader>([
  ['fitness', readFitness],
  ['final', readFinal],
  ['entrance', readEntrance],
  ['team_record', readTeamRecord],
  ['team_attend', readTeamAttend],
])

/** The teacher's results that still wait on the phone. The outbox is only read. */
export function feedFromQueue(
  storage: OutboxStorage,
  binding?: QueueBinding | null,
  now?: number,
): { feed: AnalysisFeed; summary: QueueFeedSummary } {
  // Having no binding is allowed, but one without a usable owner is refused before anything is
  // read.
  if (binding && (typeof binding.ownerScope !== 'string' || binding.ownerScope === '')) {
    throw new Error('当前账号学校未确认，未读取本机登记')
  }
  const feed = emptyFeed('queue', { label: '本机待传登记' }, now)
  const leftOut = { skipped: 0, otherOwner: 0, otherComputer: 0 }
  for (const item of readOutbox(storage)) {
    if (binding && item.ownerScope !== binding.ownerScope) leftOut.otherOwner += 1
    else if (binding?.destination && item.destination !== binding.destination) leftOut.otherComputer += 1
    else leftOut.skipped += READERS.get(item.type)?.(feed, item) ?? 1
  }
  // Counted after the loop and through `feed`, because `readEntrance` may put a new list in place
  // of `entrance.records`.
  const summary = {
    fitnessBatches: feed.fitness.batches.length,
    finalBatches: feed.final.batches.length,
    entranceRecords: feed.entrance.records.length,
    teamRecordPayloads: feed.team.recordPayloads.length,
    teamAttendPayloads: feed.team.attendPayloads.length,
    ...leftOut,
  }
  return { feed, summary }
}

/**
 * A message without a batch id or a list of rows counts as one skipped thing and creates no batch.
 * Otherwise the result is the number of unusable rows.
 */
function readFitness({ fitness: { batches } }: AnalysisFeed, { qid, data }: OutboxItem): number {
  const [id, rows] = [textOf(data['batch_id']), data['records']]
  if (!id || !Array.isArray(rows)) return 1
  const about = fieldsOf(data['batch'])
  // The first message for a batch describes it; later ones add only their number and rows. A term
  // that is missing, 0 or not a number becomes 1.
  const batch =
    batches.find(({ batch_id }) => batch_id === id) ??
    added(batches, {
      batch_id: id,
      school_year: textOf(about['school_year']),
      term: Number(about['term']) || 1,
      round: textOf(about['round']) || '手机登记',
      source_qids: [],
      records: [],
    })
  noteSources(batch, [qid])
  return eachStudent(qid, rows, (student, row) => {
    // Made anew for each row, so that no two records share an `items` or `flags` object.
    const blank = { classId: '', class_text: '', class_no: '', gender: '', grade: '', items: {}, flags: [] }
    // New and known students take the same path: a new one starts blank and the row is then joined
    // into it.
    const record = sameStudentIn(batch.records, student) ?? added(batch.records, { ...student, ...blank })
    // The class itself comes from the row here. The message's class serves only to detect a
    // disagreement.
    joinFitnessRecord(record, { ...row, class_conflict: namesOtherClass(row, data) })
  })
}

/**
 * One message holds the results of a single item, so a student's `raws` fill up over several
 * messages.
 */
function readFinal({ final: { batches } }: AnalysisFeed, { qid, data }: OutboxItem): number {
  const [id, rows, itemName] = [textOf(data['batchId']), data['rows'], textOf(data['itemName'])]
  if (!id || !Array.isArray(rows)) return 1
  const batch =
    batches.find((known) => known.id === id) ??
    added(batches, {
      id,
      name: textOf(data['batchName']) || id,
      date: textOf(data['date']),
      items: [],
      source_qids: [],
      students: [],
    })
  noteSources(batch, [qid])
  if (!isBlank(itemName)) noteItem(batch, itemName, textOf(data['unit']))
  return eachStudent(qid, rows, (student, row) => {
    const blank = { className: textOf(data['className']), classId: '', raws: {}, scores: {} }
    const known = sameStudentIn(batch.students, student) ?? added(batch.students, { ...student, ...blank })
    // Here the class comes from the message, and a row that names another one leaves the student
    // without a class.
    joinClass(known, { classId: data['classId'], class_conflict: namesOtherClass(row, data) })
    // A row without a result leaves an earlier one standing; a row with one replaces it.
    if (isSet(row['raw'])) setEntry(known.raws, itemName, textOf(row['raw']))
  })
}

/**
 * The first unit stays. A message with another unit only marks the item.
 */
function noteItem({ items }: FeedFinalBatch, name: string, unit: string): void {
  const item = items.find((known) => known.name === name) ?? added(items, { name, unit })
  if (item.unit !== unit) item.configurationConflict = true
}

/**
 * Gives each usable row to `take` with a student made from it, and returns the number of the
 * others.
 */
function eachStudent(
  qid: string,
  rows: unknown[],
  take: (student: FeedStudent, row: Fields) => void,
): number {
  rows.forEach((row, position) => {
    if (!isMap(row)) return
    const uid = stableId(row['student_uid'])
    // The position counts unusable rows too, so it is the row's place in the message: the second
    // row of `q1` gets `["q1",1]`. Rows without a student id can be matched by this key alone, so
    // two such rows never become one student, even under the same name.
    const key = JSON.stringify([qid, position])
    take({ student_uid: uid, source_record_key: key, identity_pending: !uid, name: textOf(row['name']) }, row)
  })
  return rows.filter((row) => !isMap(row)).length
}

/**
 * True only when both name a class and the two differ; an empty one on either side is no conflict.
 */
function namesOtherClass(row: Fields, message: Fields): boolean {
  const [own, general] = [textOf(row['classId']), textOf(message['classId'])]
  return own !== '' && general !== '' && own !== general
}

function readEntrance({ entrance }: AnalysisFeed, { data, at }: OutboxItem): number {
  // Versions are matched by this id, so a record without one is skipped.
  if (!data['record_id']) return 1
  // The item's time is written after the spread and so replaces a field of that name in the data.
  // `withVersion` falls back on it when `updated_at` is empty.
  entrance.records = withVersion(entrance.records, { ...data, source_recorded_at: at })
  return 0
}

/**
 * Messages are not joined to one another: two for the same team and day stay two entries, told
 * apart by `qid`.
 */
function readTeamRecord({ team }: AnalysisFeed, { qid, data }: OutboxItem): number {
  team.recordPayloads.push({
    qid,
    teamId: textOf(data['teamId']),
    teamName: textOf(data['teamName']),
    event: textOf(data['event']),
    date: textOf(data['date']),
    sid: textOf(data['sid']),
    rows: listOf(data['rows']) as FeedTeamRecordPayload['rows'],
  })
  return 0
}

function readTeamAttend({ team }: AnalysisFeed, { qid, data, at }: OutboxItem): number {
  const { revision }: FeedVersion = data
  // `revision` is left out when the message has none, rather than set to undefined. Any mode but
  // `all-present` is taken as `exceptions`.
  team.attendPayloads.push({
    qid,
    record_id: textOf(data['record_id']),
    updated_at: textOf(data['updated_at']),
    ...(revision !== undefined && { revision }),
    source_recorded_at: at,
    teamId: textOf(data['teamId']),
    teamName: textOf(data['teamName']),
    date: textOf(data['date']),
    mode: data['mode'] === 'all-present' ? 'all-present' : 'exceptions',
    absent: listOf(data['absent']) as FeedAbsentee[],
    late: listOf(data['late']) as FeedAbsentee[],
    leave: listOf(data['leave']) as FeedAbsentee[],
  })
  return 0
}

/**
 * Returns the same object that went into the list, so what the caller writes to it afterwards
 * shows up in the feed. `NoInfer` lets the list alone set the type.
 */
function added<T>(list: T[], member: NoInfer<T>): T {
  list.push(member)
  return member
}
