import { expect, test } from 'vitest'
import type { AttendanceRecord } from '../../../api/endpoints/attendance.ts'
import { createPhotoService } from '../../../api/photos.ts'
import { trainingPhone } from '../../../testing/test-training.ts'
import { attendanceQueueOf } from '../queue/queue.ts'
import { fromRecord, labelOf } from './marks.ts'
import { createRegister } from './register.ts'

const SEVEN = Date.parse('2026-09-07T07:00:00+08:00')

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
  answers[0]?.()
  await early
  expect(register.marks.value.morning.get('x')).toEqual({ status: 'leave' })
  expect(answers).toHaveLength(2)
})
