import { signal } from '@preact/signals'
import { expect, test } from 'vitest'
import type { HubConfig } from '../../hub/records.ts'
import type { HandOver } from '../../recording/sending/hand-over.ts'
import { type LineUpClass, openLineUp } from './line-up-class.ts'
import type { LineUpMark } from './signing/marks.ts'
import { objectionTo, signInPayload } from './signing/message.ts'
import { createSigning } from './signing/signing.ts'
import { directView } from './view.ts'
import { viewId } from './view-id.ts'
import { createWork } from './work.ts'

const pupils = ['甲', '乙'].map((name, at) => ({ key: `s${at}`, uid: `s${at}`, name, number: '' }))
const group: LineUpClass = {
  className: '一班',
  classId: '',
  peClassId: '',
  local: true,
  uniqueName: true,
  pupils,
}
/**
 * No pupil has the key `gone`: it is the mark of a label that was removed.
 */
const marks = new Map<string, LineUpMark>([
  ['gone', '假'],
  ['s0', '假'],
  ['s1', '迟'],
])
const signIn = { group, points: directView(pupils).points, marks, date: '2026-03-12' }

test('a view has the id that the computer works out for it', () => {
  expect(viewId({ photo: '', points: [] })).toBe('qv1:7:ey9il5:vk8qkt')
  const point = { key: 's1', name: '张三', x: 12.3, y: 45 }
  expect(viewId({ photo: 'data:image/jpeg;base64,AAAA', points: [point] })).toBe('qv1:22:12s291q:13o9eje')
})

// Each row passes the checks before its own. With two classes of the same name the address, which
// has no class id, cannot decide; with class `a` alone, one student without an id is enough to
// stop.
test.each([
  [[], ['a'], '尚未下发对应班级'],
  [['a', 'b'], ['a'], '存在同名班级'],
  [['a'], ['a', ''], '有学生缺少班级编号'],
  [['a'], [], '请返回课堂选择有学生的班级'],
])('classes %j with students in %j stop the page', (classes, students, hint) => {
  const config: HubConfig = {
    ok: true,
    classes: classes.map((id) => ({ id, name: '一班' })),
    peClasses: [{ peClassId: 'p', rosterClassId: 'a' }],
    students: students.map((classId) => ({ student_uid: 's', name: '甲', className: '一班', classId })),
  }
  expect(openLineUp(config, group)).toMatchObject({ hint: expect.stringContaining(hint) })
})

test('both forms of a sign-in leave out the marks of labels that are gone', () => {
  expect(signInPayload(signIn)).toMatchObject({
    mode: 'exceptions',
    absent: [{ student_uid: 's0', name: '甲', class_text: '一班', reason: '队列签到未到' }],
    late: [{ student_uid: 's1', name: '乙', class_text: '一班' }],
  })
  const forComputer = signInPayload({ ...signIn, group: { ...group, local: false } })
  expect(Object.keys(forComputer).join()).toBe(
    'date,className,classId,peClassId,mode,total,rosterUids,marks,absent',
  )
  // `toMatchObject` also compares the length of an array, so a third mark, that of `gone`, would
  // fail here.
  expect(forComputer).toMatchObject({ marks: [{ status: '假' }, { status: '迟' }] })
})

// In turn: `s0` stands there twice and `s1` is missing, nobody has a uid, and the date is one day
// after the today that is passed in.
test.each([
  [{ points: signIn.points.map(() => ({ key: 's0', name: '甲' })) }, '队列与当前名单不一致'],
  [{ group: { ...group, pupils: pupils.map((pupil) => ({ ...pupil, uid: '' })) } }, '缺少或重复的学生编号'],
  [{ date: '2026-03-13' }, '不能晚于今天'],
])('sign-in %# is not sent', (change, text) => {
  expect(objectionTo({ ...signIn, ...change }, '2026-03-12')).toContain(text)
})

test('a record keeps its number until its content changes or it is handed over', async () => {
  const given: string[] = []
  let count = 0
  const handOver: HandOver = {
    has: () => false,
    number: () => ({
      qid: `q${++count}`,
      at: '',
      binding: { formScope: '', destination: '', computerIdentity: null },
    }),
    // `push` returns the new length, so the first two attempts are rejected and later ones
    // succeed.
    give: async (_, { qid }) => (given.push(qid) < 3 ? Promise.reject(new Error('full')) : {}),
  }
  const work = createWork({ holds: () => true }, handOver, {})
  for (const total of [1, 2, 2, 2]) await work.send('rollcall', { total }, {}).catch(() => undefined)
  // Total 1 fails as q1. Total 2 is new content and gets q2, which its retry keeps after the
  // failure. That retry succeeds, so the same content sent once more is a new record, q3.
  expect(given).toEqual(['q1', 'q2', 'q2', 'q3'])
})

test('a round on a page that stood open overnight is of its own day, unless a date was chosen', () => {
  let today = '2026-03-12'
  const work = createWork({ holds: () => true }, {} as HandOver, { view: directView(pupils) })
  const hub = { localDate: () => today, queuedText: () => '' }
  const signing = createSigning({
    clock: { after: () => () => undefined },
    hub,
    group: signal(group),
    work,
    noteLesson: () => undefined,
    markedInList: () => 0,
  })
  const dateAfter = (day: string, act: () => void) => {
    // The day must turn before the act, as the hub's `localDate` reads `today` at the moment it is
    // called.
    today = day
    act()
    return signing.date.value
  }
  // There are no marks yet, so the first tap moves the round from the 12th to the 13th. The second
  // tap, a day later, finds a mark and leaves the date alone.
  expect(dateAfter('2026-03-13', () => signing.tapHead('s0'))).toBe('2026-03-13')
  expect(dateAfter('2026-03-14', () => signing.tapHead('s1'))).toBe('2026-03-13')
  expect(signing.dayNotice.value).toContain('这是 2026-03-13 的签到')
  expect(dateAfter('2026-03-14', () => signing.chooseDate('2026-03-12'))).toBe('2026-03-12')
  expect([signing.marks.value.size, signing.dayNotice.value]).toEqual([2, expect.stringContaining('会清空')])
  // Choosing today after an earlier date starts afresh: both marks go, and the notice with them.
  expect(dateAfter('2026-03-14', () => signing.chooseDate('2026-03-14'))).toBe('2026-03-14')
  expect([signing.marks.value.size, signing.dayNotice.value]).toEqual([0, ''])
  signing.chooseDate('2026-03-10')
  expect(signing.dayNotice.value).toBe('')
  // The 10th was chosen by hand, so it holds even though the round has no marks and the day has
  // changed.
  expect(dateAfter('2026-03-15', signing.allPresent)).toBe('2026-03-10')
})
