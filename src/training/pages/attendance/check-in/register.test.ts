/*
 * Checks the wording of records and two races between reading the day and marking in it. The tests
 * of the races run against a launched test phone with parts of the attendance API replaced, so
 * that a read can be held open, answered late or made to fail. They rest on two rules: a read
 * overtaken by a write is dropped, and leave or absent waits until a first read has ended, whole
 * or failed.
 */
import { signal } from '@preact/signals'
import { expect, test } from 'vitest'
import type { AttendanceRecord } from '../../../api/endpoints/attendance.ts'
import { createPhotoService } from '../../../api/photos.ts'
import { trainingPhone } from '../../../testing/test-training.ts'
import { attendanceQueueOf } from '../queue/queue.ts'
import { createMarking } from './marking.ts'
import { fromRecord, labelOf } from './marks.ts'
import { createRegister } from './register.ts'

const SEVEN = Date.parse('2026-09-07T07:00:00+08:00')

// The third row has neither time nor change and falls back on the record's date, 07:00; the fifth
// has an unknown status and so reads as unmarked.
test.each([
  [{ status: 'late', checkInTime: SEVEN + 25 * 60_000, modifiedAt: 1 }, '迟到 07:25'],
  [{ status: 'on_time', modifiedAt: 1 }, '已签到（补录）'],
  [{ status: 'on_time' }, '已签到 07:00'],
  [{ status: 'absent' }, '缺勤'],
  [{ status: 'excused' }, '待打卡'],
])('%o reads %s', (fields, label) => {
  expect(labelOf(fromRecord({ id: 'm', athleteId: 'x', date: SEVEN, ...fields } as AttendanceRecord))).toBe(
    label,
  )
})

test('a read that began before a mark does not take it back', async () => {
  const page = await trainingPhone().launch()
  // Each entry answers one read, so the test decides when, and whether, a read ends.
  const answers: (() => void)[] = []
  const list = () =>
    new Promise<{ success: true; data: [] }>((resolve) =>
      answers.push(() => resolve({ success: true, data: [] })),
    )
  const register = createRegister(
    {
      attendanceApi: { ...page.attendanceApi, list },
      photos: createPhotoService(page, { compressPicture: async () => undefined }),
    },
    attendanceQueueOf(page),
    { date: '2026-09-07', current: () => true, admitTap: () => true },
  )
  const early = register.loadTodayMarks()
  await register.write({ session: 'morning', athleteId: 'x' }, async () => ({ status: 'leave' }))
  // The first read began as turn 1, and the write and its own reload have raised the turn to 4, so
  // this late empty answer is dropped.
  answers[0]?.()
  await early
  expect(register.marks.value.morning.get('x')).toEqual({ status: 'leave' })
  // The second read is the one that the write set off; it is left unanswered.
  expect(answers).toHaveLength(2)
})

test.each([
  ['while the day is first read, only a check-in is taken', undefined, ['on_time']],
  ['after a failed read every mark is taken', new Error('网络错误'), ['leave', 'absent', 'on_time']],
])('%s', async (_, failure, taken) => {
  const page = await trainingPhone().launch()
  const sent: unknown[] = []
  const told: string[] = []
  const attendanceApi: typeof page.attendanceApi = {
    ...page.attendanceApi,
    // Without a failure the read never ends, which keeps the register in its first read for the
    // whole test.
    list: () => (failure ? Promise.reject(failure) : new Promise(() => undefined)),
    async checkIn([item]) {
      const { athleteId = '', status = 'on_time' } = item ?? {}
      sent.push(status)
      return { success: true, data: [{ id: 'm', athleteId, status, date: SEVEN }] }
    },
  }
  const photos = createPhotoService(page, { compressPicture: async () => undefined })
  const day = { date: '2026-09-07', current: () => true, admitTap: () => true }
  const queue = attendanceQueueOf(page)
  const register = createRegister({ attendanceApi, photos }, queue, day)
  const athletes = [{ id: 'x', name: '林一' }]
  const marking = createMarking(
    { ...page, attendanceApi, store: { ...page.store, athletes: signal(athletes) } } as never,
    {
      day,
      register,
      queue,
      session: signal('afternoon'),
      visible: signal([]),
      cutoff: signal(''),
      tell: async (title) => told.push(title),
    },
  )
  const reading = register.loadTodayMarks()
  // An endless read must not be awaited, or the test would hang.
  if (failure) await reading
  for (const kind of ['leave', 'absent', 'sign'] as const) {
    await marking.markOne({ session: 'afternoon', athleteId: 'x' }, kind)
  }
  expect([sent, told]).toEqual([taken, failure ? [] : ['请先读取考勤', '请先读取考勤']])
})
