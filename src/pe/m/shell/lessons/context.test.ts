/*
 * Follows a lesson from its making through the page address to its check against the timetable,
 * and then tests when a stored roll call counts as attendance. The tests share one Monday lesson
 * and the context made from it, and each changes a single thing to see which answer comes back.
 */
import { expect, test } from 'vitest'
import { testPhone } from '../../../../kit/env/test-env.ts'
import type { BusinessReceipt } from '../../hub/records.ts'
import { attendanceKey, attendanceScope, createAttendanceReader } from './attendance.ts'
import {
  createContext,
  enteredLesson,
  type LessonContext,
  lessonLabel,
  resolveLesson,
  withLesson,
} from './resolution.ts'

const MONDAY = '2026-09-07'
const owner = { accountId: 'a1', workspaceId: 's1' }
const lesson = { id: 12, weekday: 1, period: 3, startTime: '9:05', endTime: '9:45', className: '初一(3)班' }
const config = { owner, schedule: [lesson], scheduleOverrides: [] }
const scope = { classId: 'c3', className: '初一(3)班', peClassId: 'p3', date: MONDAY }
const context = createContext(config, MONDAY, lesson, 'c3', 'p3') as LessonContext

const CHANGED = '学校、班级或体育班身份已变化，请回今日课重新选择'
const MOVED = '本节课已调走、停课或改动，请回今日课重新核对'
/**
 * `changes` alters the configuration and `where` the class the page shows; the address is given
 * separately, so each of the three can disagree with the others.
 */
const resolve = (search: string, changes: object = {}, where: object = {}) =>
  resolveLesson({ ...config, ...changes }, search, { ...scope, ...where })
const search = (changes: object = {}) => withLesson('', { ...context, ...changes })

test('a lesson goes from page to page in the address', () => {
  const address = withLesson('rollcall.html?lesson=old&c=%E5%88%9D&cid=c3#now', context)
  // The old `lesson` value is replaced in its place, while the other parameters and the fragment
  // survive.
  expect(address).toMatch(/^rollcall\.html\?lesson=%7B.*&c=%E5%88%9D&cid=c3#now$/)
  const found = resolve(new URL(address, 'https://school.test/').search)
  expect(found).toEqual({ ok: true, context, lesson })
  expect(lessonLabel(found)).toBe('2026-09-07 · 第3节 · 初一(3)班')
  expect(withLesson('class.html', undefined)).toBe('class.html')
  // With neither period nor start time left, the label falls back to 时间待定, and `moved_in` adds 调入.
  const { period, startTime, ...movedIn } = { ...lesson, moved_in: true as const }
  expect(lessonLabel({ ok: true, context, lesson: movedIn })).toBe('2026-09-07 · 时间待定 · 调入 · 初一(3)班')
})

test('a lesson that no longer holds is refused with its reason', () => {
  // An empty `lesson=` counts as no lesson at all, and only this refusal carries `absent`.
  expect(resolve('?c=x&lesson=')).toEqual({ ok: false, absent: true, reason: '未从今日课进入' })
  const cancelled = [{ type: 'cancel', lesson_id: 12, date: MONDAY }]
  // The order of the checks shows here: version 2 alone gives `CHANGED`, but together with another
  // day the date wins, because it is compared before the context is read. A start time moved from
  // 9:05 to 10:00 changes the identity, so the lesson is no longer found, and two equal entries
  // are refused because neither can be singled out.
  const cases = [
    [resolve('?lesson=[1]'), CHANGED],
    [resolve('?lesson=x'), CHANGED],
    [resolve(search({ version: 2 })), CHANGED],
    [resolve(search(), { owner: { ...owner, workspaceId: 's2' } }), CHANGED],
    [resolve(search(), { owner: undefined }), CHANGED],
    [resolve(search(), {}, { classId: 'c4' }), CHANGED],
    [resolve(search(), {}, { peClassId: undefined }), CHANGED],
    [resolve(search({ version: 2 }), {}, { date: '2026-09-08' }), '课次已跨日，请回今日课重新选择'],
    [resolve(search(), { scheduleOverrides: cancelled }), MOVED],
    [resolve(search(), { schedule: [{ ...lesson, startTime: '10:00' }] }), MOVED],
    [resolve(search(), { schedule: [lesson, lesson] }), MOVED],
    [resolve(search(), { schedule: undefined }), MOVED],
  ] as const
  for (const [resolution, reason] of cases) expect(resolution).toEqual({ ok: false, reason })
})

test('a lesson is known as it was entered, whatever has become of the timetable', () => {
  const movedIn = { ...lesson, id: '12', moved_in: true, moved_from: '2026-09-04' } as const
  const entered = createContext(config, MONDAY, movedIn, 'c3', 'p3') as LessonContext
  // Without `date` the scope names a class but no day.
  const { date, ...otherDay } = scope
  // Only the owner is configured: the lesson is rebuilt from the identity in the address, so no
  // timetable is needed.
  const found = enteredLesson({ owner }, withLesson('', entered), otherDay)
  expect([found?.context, found && lessonLabel(found)]).toEqual([
    entered,
    '2026-09-07 · 第3节 · 调入 · 初一(3)班',
  ])
  // Making a context from the rebuilt lesson must give the same identity text again, or the lesson
  // could not be matched later.
  expect(createContext(config, date, found?.lesson, 'c3', 'p3')).toEqual(entered)
  // The timetable may be ignored, but the class may not.
  expect(enteredLesson({ owner }, withLesson('', entered), { ...scope, classId: 'c4' })).toBeUndefined()
})

test('no context is made for a lesson that cannot be found again', () => {
  // An id, both class ids and an owner are all required; each of these lines takes one away.
  expect(createContext(config, MONDAY, { ...lesson, id: '' }, 'c3', 'p3')).toBeUndefined()
  expect(createContext(config, MONDAY, lesson, 'c3', '')).toBeUndefined()
  expect(createContext({ schedule: [lesson] }, MONDAY, lesson, 'c3', 'p3')).toBeUndefined()
})

test('attendance counts only when the computer has this very roll call in its books', () => {
  const { env } = testPhone().openTab()
  const attendance = {
    absent: [{ student_uid: 'u1' }],
    late: [],
    leave: [{ student_uid: 'u2', kind: '见习' }],
  }
  const record = { qid: 'q1', destination: 'd1', date: MONDAY, scope: attendanceScope(context), attendance }
  const receipt = {
    qid: 'q1',
    type: 'rollcall',
    destination: 'd1',
    state: 'committed',
    readback: true,
    businessId: `attendance:lesson:hub:q1:${MONDAY}`,
  }
  // Each call writes the whole record anew, so no change leaks into the next case.
  const read = (changes: { record?: object; receipt?: object; today?: string } = {}) => {
    const hub = {
      ownedKey: (key: string) => `${key}:mine`,
      localDate: () => changes.today ?? MONDAY,
      draftScope: () => 'd1',
      receipt: () => ({ ...receipt, ...changes.receipt }) as BusinessReceipt,
    }
    // Stored under the very key the reader asks for, so a null below comes from a failed check and
    // not from a missing record.
    env.local.set(attendanceKey(context, hub), JSON.stringify({ ...record, ...changes.record }))
    return createAttendanceReader(env)(context, hub)
  }
  expect(read()).toEqual(attendance)
  // Each entry breaks one link: the day, the computer, the class, the receipt or a row. One row
  // without its student or kind discards the whole attendance, not just that row.
  for (const doubt of [
    { today: '2026-09-08' },
    { record: { destination: 'd2' } },
    { record: { scope: 'another class' } },
    { receipt: { readback: false } },
    { receipt: { businessId: 'attendance:lesson:hub:q2' } },
    { record: { attendance: { ...attendance, leave: [{ student_uid: 'u2' }] } } },
    { record: { attendance: { ...attendance, late: [null] } } },
  ]) {
    expect(read(doubt)).toBeNull()
  }
})
