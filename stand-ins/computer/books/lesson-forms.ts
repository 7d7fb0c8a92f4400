import * as v from 'valibot'
import { isPhoto } from '../../../src/kit/photo/photo-text.ts'

const text = v.string()
const upTo = (length: number) => v.pipe(text, v.maxLength(length))
const filled = v.pipe(text, v.nonEmpty())
const date = v.pipe(text, v.isoDate())
const photo = v.pipe(
  text,
  v.check((value) => isPhoto(value)),
)
const note = { version: v.literal(1), classId: text, className: text, date }

/** What the phone writes and photographs around a lesson. Nothing may be missing, and nothing added. */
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
