/*
 * Sentences go in as a teacher would say them, and what comes out at the far end is checked: the
 * payload of a write, the rows made of it, or the plan to undo it. `commandFor` parses,
 * `payloadOf` builds the write from that command, and `logged` wraps the payload as an undo
 * record. One fixed context feeds both parsing and writing, and a test that needs a later
 * confirmation replaces parts of it for the second step alone.
 */
import { expect, test } from 'vitest'
import { hubPointsRows } from '../points/commit/batch-rows.ts'
import { memoryStorage } from '../points/testing/storage.ts'
import { parse } from './parse.ts'
import { type UndoReceipt, type UndoRecord, undoPlan } from './undo-plan.ts'
import { buildWrites, type WriteContext } from './writes.ts'

const students = ['张三', '李四'].map((name, place) => ({
  student_uid: `s${place}`,
  name,
  className: '五1班',
  classId: 'c51',
}))
/**
 * Months count from 0, so this is 14 September 2026 at 08:00 local time. The given `sid` keeps
 * `buildWrites` from making a fresh one, so payloads can be compared whole.
 */
const context = { students, classes: ['五1班'], now: new Date(2026, 8, 14, 8), sid: 'sid1' }
const committed = { qid: 'q1', state: 'committed', readback: true, businessId: 'points:sid1' }

/**
 * A result that is not ok may still hold a command under `pending`; it is taken as if the teacher
 * had confirmed it.
 */
function commandFor(sentence: string) {
  const result = parse(sentence, context)
  return result.ok ? result.cmd : 'pending' in result ? result.pending.cmd : undefined
}

/**
 * `later` reaches only `buildWrites`: the command keeps what was true when the sentence was said,
 * while the write sees the changed day or roster.
 */
function payloadOf(sentence: string, later: WriteContext = {}) {
  const [write] = buildWrites(commandFor(sentence), { ...context, ...later })
  return write?.channel === 'timer' ? undefined : write?.payload
}

/**
 * Only a points payload has `rows`, which is how the channel is told. `change` is spread last, so
 * a test can override each field.
 */
function logged(sentence: string, change: UndoRecord = {}): UndoRecord {
  const payload = payloadOf(sentence) ?? {}
  const channel = 'rows' in payload ? 'points' : 'rollcall'
  const cmdType = commandFor(sentence)?.type ?? ''
  return { qid: 'q1', sid: 'sid1', cmdType, channel, payload, ownerScope: 'me', destination: 'pc', ...change }
}

// The day of speaking counts as the first day of leave, so two days from the 14th end on the 15th.
test.each([
  ['张三请假两天', 'leave', '请假2天（语音记录）', '2026-09-15'],
  ['张三到了', 'present', '', ''],
  ['张三没来', 'absent', '缺勤（语音记录）', ''],
  ['张三迟到', 'late', '', ''],
  ['张三事假', 'leave', '事假（语音记录）', ''],
  ['张三见习', 'leave', '见习（语音记录·见习/不适）', ''],
])('%s is a roll call of one student', (sentence, list, reason, return_date) => {
  const head = {
    date: '2026-09-14',
    className: '五1班',
    classId: 'c51',
    mode: 'individual',
    total: 2,
    sid: 'sid1',
  }
  const row = { student_uid: 's0', name: '张三', class_text: '五1班', reason, return_date }
  // The computed key comes after the four empty lists and replaces one of them, so the student
  // must stand in that list and in no other.
  expect(payloadOf(sentence)).toEqual({
    ...head,
    present: [],
    absent: [],
    late: [],
    leave: [],
    [list]: [row],
  })
})

test('who was away or unwell was so on the day on which it was said', () => {
  const tomorrow = { now: new Date(2026, 8, 15) }
  const dates = ['张三没来', '张三迟到', '张三病假', '张三发烧'].map((said) => payloadOf(said, tomorrow))
  expect(dates).toMatchObject(dates.map(() => ({ date: '2026-09-14' })))
})

// On the 15th the leave has not ended, so it is dated that day. On the 16th today is past the end
// date, and the date falls back to the 14th, when it was said.
test.each([
  [15, '2026-09-15'],
  [16, '2026-09-14'],
])('a leave until the 15th that is confirmed on the %sth never begins after its end', (day, date) => {
  expect(payloadOf('张三请假两天', { now: new Date(2026, 8, day) })).toMatchObject({ date })
})

test.each([
  ['张三打闹扣2分', ['s0 voice 打闹 -2']],
  ['张三跳远进步了', ['s0 voice-growth 进步·跳远 0']],
  ['五一班加2分', ['s0 voice-class-points 班级加分 2', 's1 voice-class-points 班级加分 2']],
])('%s is a batch that the computer takes', (sentence, rows) => {
  const { personal } = hubPointsRows(payloadOf(sentence, { sid: '' }), 'c51')
  expect(
    personal.map(({ current: row }) => `${row.student_uid} ${row.rule_id} ${row.rule_name} ${row.delta}`),
  ).toEqual(rows)
})

test('nothing is written without a student, or for a class that has changed since its card', () => {
  expect(payloadOf('赵六迟到')).toBeUndefined()
  expect(payloadOf('五一班加2分', { students: students.slice(1) })).toBeUndefined()
  // The headcount is still 2, so only the comparison of the sorted ids can notice this change.
  const renumbered = students.map((student) => ({ ...student, student_uid: `new-${student.student_uid}` }))
  expect(payloadOf('五一班加2分', { students: renumbered })).toBeUndefined()
})

test('committed points are countered and a committed leave is closed, under one id however often', () => {
  const now = new Date(2026, 8, 15)
  // The counter batch takes the day of the undo but an id derived from the first `sid`, so a
  // repeated undo carries the same id.
  expect(undoPlan(logged('五一班加2分'), null, committed, now)).toMatchObject({
    kind: 'counter',
    payload: {
      date: '2026-09-15',
      sid: 'undo-sid1',
      original_business_id: 'points:sid1',
      rows: students.map(({ student_uid }) => ({ student_uid, delta: -2, rule_name: '撤销·班级加分' })),
    },
  })
  expect(undoPlan(logged('张三请假两天'), null, committed, now)).toMatchObject({
    kind: 'leave_close',
    payload: { date: '2026-09-14', student_name: '张三', return_date: '2026-09-15', sid: 'undo-sid1' },
  })
})

// The first rows each spoil one thing in the record or the receipt. The last two are fully
// committed and still get only words, because of the kind of command.
test.each<[string, UndoRecord, UndoReceipt]>([
  ['归属无法核对', logged('张三加分', { ownerScope: '' }), {}],
  ['旧版执行记录', logged('张三加分', { qid: '' }), {}],
  ['尚未确认', logged('张三加分'), { state: 'hub_received' }],
  ['尚未确认', logged('张三加分'), { readback: false }],
  ['尚未确认', logged('张三加分'), { qid: 'q2' }],
  ['业务账：没有这个班。', logged('张三加分'), { state: 'failed', reason: '没有这个班' }],
  ['成长观察', logged('张三有进步'), {}],
  ['点名记录', logged('张三迟到'), {}],
])('an undo only explains: %s', (words, record, receipt) => {
  expect(undoPlan(record, null, { ...committed, ...receipt })).toEqual({
    kind: 'hint',
    text: expect.stringContaining(words),
  })
})

test.each([
  ['never left the phone', { destination: 'local' }, false, undefined],
  ['was staged on a computer', { destination: 'local' }, true, '可能正在送达'],
  ['waits for its computer', { destination: 'pc' }, false, '可能正在送达'],
  ['is another teacher’s', { destination: 'local', ownerScope: 'other' }, false, '尚未确认'],
])('the undo of a record that %s', (_, item, staged, words) => {
  const storage = memoryStorage()
  const key = 'pe-m-queue-item:q1'
  storage.setItem(
    key,
    JSON.stringify({ qid: 'q1', type: 'rollcall', data: { sid: 'sid1' }, ownerScope: 'me', ...item }),
  )
  if (staged) storage.setItem('pe-m-local-transfer-target:q1', '{}')
  const plan = undoPlan(logged('张三迟到', { destination: item.destination }), storage)
  expect(plan).toMatchObject(
    words ? { text: expect.stringContaining(words) } : { kind: 'queue-remove', qid: 'q1' },
  )
  // `undoPlan` itself takes the item out of storage, and only when it plans `queue-remove`; beside
  // a hint the item must remain.
  expect(storage.getItem(key) === null).toBe(!words)
})
