/*
 * Defines what a record of each type must contain and reads records by it. readMessage picks the
 * form by type, parses the data and returns either a typed message with its defaults filled in or
 * an Error. The error is returned and not thrown, and the books choose whether to object, refuse
 * or skip. The Message type is derived from the same table, so a changed form changes what the
 * books see at compile time, and the table has to cover every MessageType.
 */
import * as v from 'valibot'
import type { InboxItem, MessageType } from '../../../src/pe/m/hub/records.ts'
import { lessonForms, photo } from './lesson-forms.ts'

/**
 * Required and not empty, though a single space would pass.
 */
const name = v.pipe(v.string(), v.nonEmpty())
/**
 * A missing member reads as '', so the books can fall back with ||, as the class-test book does
 * from submission_id to qid. An explicit null is refused.
 */
const text = v.optional(v.string(), '')
/**
 * Checks only the shape: month 99 would pass.
 */
const date = v.pipe(v.string(), v.regex(/^\d{4}-\d{2}-\d{2}$/))
/**
 * A missing list reads as empty, so loops need no guard and the check in classscore can look at
 * scores[0].
 */
const list = <T extends v.GenericSchema>(row: T) => v.optional(v.array(row), [])

/**
 * The uid may be empty here; the books' search for strangers skips empty ones.
 */
const marks = list(v.object({ student_uid: text, name: text }))
/**
 * return_date is free text and is not checked as a date.
 */
const attendanceMarks = list(v.object({ student_uid: text, name: text, reason: text, return_date: text }))
/**
 * The revision and value that the phone started from, which the class-test book compares with
 * those that stand. A correction adds its new raw value; voiding uses the entries as they are.
 */
const classChange = { target_qid: name, student_uid: name, base_revision: v.number(), base_raw: v.number() }
/**
 * session_id may be null but has to be sent.
 */
const training = { teamId: name, date, session_id: v.nullable(name), sid: name }
/**
 * These carry member_id, which the books' search for student_uid does not pick up.
 */
const teamMarks = list(v.object({ member_id: name, name: text, reason: text }))
/**
 * Values stay as sent, and the meet book compares them with ===, so '3' does not match 3.
 */
const snapshot = v.record(v.string(), v.unknown())
/**
 * null is accepted, but leaving the member out is not.
 */
const goals = v.nullable(v.number())

/** What the books read of each message; other members are kept with the record and ignored here. */
const forms = {
  fitness: v.object({
    batch_id: name,
    classId: text,
    batch: v.optional(v.object({ school_year: text, term: v.optional(v.number(), 1), round: text })),
    records: list(
      v.object({
        student_uid: name,
        name: text,
        class_text: text,
        classId: text,
        gender: v.optional(v.unknown()),
        grade: v.optional(v.unknown()),
        items: v.record(v.string(), v.object({ raw: v.number() })),
      }),
    ),
    project: text,
    void_marks: marks,
  }),
  final: v.object({
    batchId: name,
    itemName: text,
    sid: text,
    unit: text,
    className: text,
    classId: text,
    rows: list(v.object({ student_uid: text, name, className: text, raw: v.unknown() })),
    void_marks: marks,
  }),
  final_config: v.object({
    sourceBatchId: v.pipe(v.string(), v.regex(/^[A-Za-z0-9][\w.:-]{7,127}$/)),
    batch: v.object({
      name,
      date,
      items: v.array(
        v.object({
          name,
          kind: v.picklist(['raw', 'score']),
          unit: v.string(),
          maxScore: v.optional(v.number()),
        }),
      ),
    }),
  }),
  // The book keeps all of it, as the analysis reads it.
  entrance: v.looseObject({
    record_id: name,
    student_uid: text,
    name: text,
    classId: text,
    className: text,
    project_id: name,
    raw: v.unknown(),
    batch: text,
    deleted: v.optional(v.boolean(), false),
  }),
  classscore: v.pipe(
    v.object({
      submission_id: text,
      scores: list(v.object({ student_uid: name, name: text, score: v.number() })),
      correction: v.optional(v.object({ ...classChange, raw: v.number() })),
      cancel_correction: v.optional(v.object({ qid: name })),
      void_score: v.optional(v.object(classChange)),
    }),
    v.check(
      ({ scores, correction, cancel_correction, void_score }) =>
        [scores[0], correction, cancel_correction, void_score].filter(Boolean).length === 1,
    ),
  ),
  rollcall: v.object({
    date,
    lesson_id: text,
    submission_id: name,
    rosterUids: list(name),
    present: attendanceMarks,
    absent: attendanceMarks,
    late: attendanceMarks,
    leave: attendanceMarks,
    marks: list(v.object({ key: name, status: text })),
  }),
  roster: v.object({
    className: name,
    decisions: v.object({ merge: list(name), keep: list(name) }),
    students: v.array(v.object({ name, number: text, gender: text })),
  }),
  leave_close: v.object({
    date,
    student_uid: text,
    student_name: text,
    reason: text,
    return_date: text,
    closed_at: name,
  }),
  // The commit of the points core judges all of it.
  points: v.looseObject({ sid: text, classId: text, className: text }),
  todo: v.object({ items: v.array(v.object({ title: name, date: text, clock: text, note: text })) }),
  todo_complete: v.object({ id: name, version: name }),
  queueview: v.object({ className: text, classId: text, photo, points: v.array(v.unknown()) }),
  team_attend: v.object({ ...training, absent: teamMarks, late: teamMarks, leave: teamMarks }),
  team_record: v.object({
    ...training,
    event: name,
    rows: v.array(v.object({ member_id: name, name: text, rawInput: name })),
    task_id: text,
    task_revision: v.optional(v.number()),
  }),
  meet_score: v.object({
    league_id: name,
    fixture_id: name,
    expected: snapshot,
    score_h: v.number(),
    score_a: v.number(),
    pen_h: goals,
    pen_a: goals,
  }),
  perf_result: v.object({
    meet_id: name,
    entry_id: name,
    event_key: name,
    expected: snapshot,
    value: v.nullable(v.union([v.string(), v.number()])),
  }),
  santiao_result: v.object({
    meet_id: name,
    kind: name,
    row_id: name,
    expected: snapshot,
    values: v.record(v.picklist(['j1', 'j2', 'j3', 'count']), v.number()),
  }),
  avatar: v.object({ key: name, dataUrl: photo }),
  // Only the computer that sealed the box could tell more of it.
  syncsnap: v.strictObject({
    op: v.literal('apply'),
    deviceId: name,
    box: v.looseObject({ alg: name }),
    entity: name,
  }),
  ...lessonForms,
} satisfies Record<MessageType, v.GenericSchema>

type Forms = typeof forms

/** A record whose message the books understand. */
export type Message = {
  /**
   * Makes a union with one member per type, so testing type also narrows data to that form's
   * output.
   */
  [Type in keyof Forms]: { qid: string; type: Type; data: v.InferOutput<Forms[Type]> }
}[keyof Forms]

/** Reads a record's message, or says what is wrong with it. */
export function readMessage({ qid, type, data }: InboxItem): Message | Error {
  // Looks at own keys only; otherwise a type such as 'constructor' would find an inherited member
  // instead of a form.
  if (!Object.hasOwn(forms, type)) return new Error(`电脑不认识这类登记：${type}`)
  const read = v.safeParse(forms[type as keyof Forms], data)
  // Names the first problem only: a final without batchId reports 'batchId'. The check across the
  // whole of classscore has no path, so there the type is named.
  if (!read.success) return new Error(`登记内容不完整：${v.getDotPath(read.issues[0]) ?? type}`)
  // Passes on the parsed output and not the raw data, as only that has the defaults. The cast is
  // needed because TypeScript cannot tie the looked-up form to its type.
  return { qid, type, data: read.output } as Message
}
