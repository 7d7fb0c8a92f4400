/*
 * Holds the valibot forms for messages written around a lesson, which messages.ts spreads into its
 * own table. Small building blocks are declared first and shared between the forms. The objects
 * are strict, so a member that the phone newly sends is refused until it is added here.
 */
import * as v from 'valibot'
import { isPhoto } from '../../../src/kit/photo/photo-text.ts'

const text = v.string()
const upTo = (length: number) => v.pipe(text, v.maxLength(length))
/**
 * A single space counts as filled, since nothing is trimmed.
 */
const filled = v.pipe(text, v.nonEmpty())
/**
 * Checks the pattern and not the calendar: day 31 of a 30-day month passes.
 */
const date = v.pipe(text, v.isoDate())
export const photo = v.pipe(
  text,
  v.check((value) => isPhoto(value)),
)
/**
 * Plain entries, not a form, so that each kind of class note can spread them. Class id and name
 * may be empty, the date may not.
 */
const note = { version: v.literal(1), classId: text, className: text, date }
const student = v.strictObject({ student_uid: filled, name: filled, student_number: text })
/**
 * Either a full student or a bare number; as both are strict, an object mixing the two is refused.
 */
const participant = v.union([student, v.strictObject({ number: v.number() })])
/**
 * Shared by the results of grouping and picking. The range may be absent in either mode.
 */
const drawn = {
  mode: v.picklist(['roster', 'number']),
  range: v.optional(v.strictObject({ first: v.number(), last: v.number() })),
}

/** What the phone writes, photographs and draws by lot around a lesson. Nothing may be missing, and nothing added. */
export const lessonForms = {
  listen: v.strictObject({
    school: text,
    teacher: text,
    note: upTo(1000),
    className: text,
    photos: v.array(photo),
    date: v.union([date, v.literal('')]),
  }),
  class_note: v.variant('kind', [
    v.strictObject({ ...note, kind: v.literal('summary'), text: filled }),
    v.strictObject({
      ...note,
      kind: v.literal('incident'),
      students: text,
      fact: filled,
      handling: text,
      family: text,
    }),
    v.strictObject({
      ...note,
      kind: v.literal('contact'),
      studentUid: filled,
      method: v.picklist(['电话', '微信', '面谈', '家长会']),
      topic: text,
      result: text,
      studentName: text,
    }),
    v.strictObject({ ...note, kind: v.literal('notice'), name: filled, body: filled }),
  ]),
  class_tools: v.strictObject({
    version: v.literal(1),
    kind: v.picklist(['group', 'pick', 'draw']),
    mode: v.picklist(['roster', 'number', 'activity']),
    classId: filled,
    className: filled,
    owner: v.strictObject({ accountId: filled, workspaceId: filled }),
    roster: v.array(student),
    excludedUids: v.array(filled),
    result: v.variant('kind', [
      v.strictObject({ kind: v.literal('group'), ...drawn, groups: v.array(v.array(participant)) }),
      v.strictObject({ kind: v.literal('pick'), ...drawn, picked: participant }),
      v.strictObject({ kind: v.literal('draw'), mode: v.literal('activity'), activity: filled }),
    ]),
  }),
  snap: v.strictObject({
    date,
    className: text,
    classId: text,
    student_uid: text,
    name: text,
    note: filled,
    category: v.picklist(['课堂活动', '训练记录', '比赛记录', '场地器材']),
    photo,
  }),
}
