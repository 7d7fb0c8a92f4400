/*
 * Sends messages through a workspace without any server: each one goes into the inbox, is settled
 * at once, and its receipt tells whether it was booked. The tests then read the outcome from the
 * books or from what configurationOf makes of them. Two workspaces share nothing but their folder,
 * so a second start on the same folder plays the part of a restart.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { award, reversalOf, tap } from '../../src/pe/points/testing/messages.ts'
import { defaultOwner } from '../owners.ts'
import { configurationOf } from './configuration.ts'
import { openDevice } from './identity/device.ts'
import { makeSchool } from './school/school.ts'
import { openWorkspace } from './workspace.ts'

/** Has no points and no exception in the roll call that came before any phone. */
const student = { student_uid: 'stu-50320', name: '罗景行' }

async function computerFolder() {
  const folder = await mkdtemp(join(tmpdir(), 'points-test-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  return folder
}

async function start(folder: string) {
  const now = () => new Date()
  const school = makeSchool(now())
  const workspace = openWorkspace(defaultOwner, { folder, school, device: openDevice(folder), now })
  const { inbox, books } = workspace
  await inbox.ready
  return {
    books,
    inbox,
    config: () => configurationOf(workspace, school, now()),
    /** The reason of a refusal, or the state. */
    async send(type: string, data: Record<string, unknown>) {
      // The number of records so far makes the next id, so the first message is q-0. After a
      // restart on the same folder the count goes on, which is why the second test finds its
      // reversal under q-1.
      const qid = `q-${inbox.records().length}`
      inbox.take([{ qid, type, data }])
      await inbox.settle()
      const [receipt] = inbox.receipts([qid])
      return receipt?.reason ?? receipt?.state
    },
  }
}

test('points reach board and summary; a group gets one row and its members none', async () => {
  const { send, config, books } = await start(await computerFolder())
  expect(await send('points', { ...tap('point-1', { ...student, delta: 5 }), classId: '' })).toBe('committed')
  expect(await send('points', award('point-2', { member_uids: [student.student_uid] }))).toBe('committed')
  expect(await send('points', tap('point-3', { student_uid: 'stu-70201' }))).toBe(
    '名单里没有这位学生：stu-70201',
  )
  // The id decides, not the name: pointsGroups has a 雄鹰组 under group-1, but that does not help a
  // message that asks for an unknown id.
  expect(await send('points', award('point-4', { group_id: 'gone' }))).toBe('这个班没有这个小组：雄鹰组')
  expect(await send('points', { ...tap('point-5'), classId: '', className: '六班' })).toBe(
    '电脑里认不出这个班：六班',
  )

  const { pointsBoard, studentSummary } = config()
  expect(pointsBoard[0]?.top).toHaveLength(10)
  // The group award names this student as a member, so a total of 5 from one row shows that its 2
  // points stayed with the group.
  expect(pointsBoard[0]?.top[0]).toEqual({ ...student, total: 5, n: 1 })
  expect(studentSummary[student.student_uid]).toMatchObject({ points: 5, recentPoints: [{ delta: 5 }] })
  expect(books.points.ledgers().groups).toMatchObject([{ group_name: '雄鹰组', delta: 2 }])
})

test('a row reversed at the desk is not deducted again, neither by hand nor after a restart', async () => {
  const folder = await computerFolder()
  const first = await start(folder)
  await first.send('points', tap('point-1', student))
  first.books.points.reverse('hub-point-1-0')

  const { send, inbox, books, config } = await start(folder)
  expect(await send('points', reversalOf(tap('point-1', student)))).toContain('不能再次扣分')
  await expect(inbox.accept('q-1')).rejects.toThrow('不能再次扣分')
  expect(() => books.points.reverse('hub-point-1-0')).toThrow('这条积分已撤销')
  // toMatchObject compares arrays at their full length, so a second deduction would fail here as a
  // third row, even before the total is looked at.
  expect(config().studentSummary[student.student_uid]).toMatchObject({
    points: 0,
    recentPoints: [{ delta: 2 }, { delta: -2 }],
  })
})

test('an individual roll call counts for its one student, and both forms close a leave', async () => {
  const { send, books } = await start(await computerFolder())
  const call = (date: string, list: string) =>
    send('rollcall', { date, mode: 'individual', submission_id: date, [list]: [student] })
  await call('2026-03-02', 'present')
  await call('2026-03-03', 'leave')
  await call('2026-03-04', 'leave')
  await call('2026-03-05', 'leave')
  // Two times ok: once from the whole-class roll call in earlierRecords and once from 2 March. The
  // three leaves are those of 3 to 5 March.
  expect(books.students.attendanceOf(student.student_uid)).toEqual({ ok: 2, late: 0, leave: 3, absent: 0 })
  // A classmate keeps just the whole-class roll call; an individual one must not count the rest of
  // the class as present.
  expect(books.students.attendanceOf('stu-50321').ok).toBe(1)

  const closing = { student_uid: student.student_uid, student_name: student.name, closed_at: 'now' }
  await send('leave_close', { ...closing, date: '2026-03-03', peClassId: 'pe-c503' })
  await send('leave_close', { ...closing, date: '2026-03-04', sid: 'undo-sid1' })
  const leaves = books.students.leaves().filter(({ name }) => name === student.name)
  // Only two of the three leaves were closed, so this also shows that a closing leaves the other
  // dates of the same student alone.
  expect(leaves.map(({ closed_at }) => closed_at)).toEqual(['now', 'now', ''])
})
