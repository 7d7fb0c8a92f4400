import { expect, test } from 'vitest'
import { cloudDay, DAY_MS } from '../src/kit/time/cloud-days.ts'
import { trialAccess } from '../stand-ins/owners.ts'
import { cloudBooks, computerBooks } from './term/books.ts'
import { callRollAlone, moveWorkOver, registerAndTypeClass } from './term/first-day.ts'
import { callRoll, enterLesson, givePoints, runClassTest } from './term/lesson.ts'
import { recordEntrance, recordFitness, recordTermEnd } from './term/results.ts'
import { meetTeacher, PATIENCE } from './term/teacher.ts'
import { approveLeave, askForLeave, foundTeam, inviteParent, takeAttendance } from './term/team.ts'
import { analyseClass, findNothingOf, handPhoneTo, waitForEmptyOutbox } from './term/term-end.ts'

const A_TERM = { timeout: 900_000 }

test('a term on one phone: every record stands once where it belongs', A_TERM, async () => {
  const teacher = await meetTeacher()
  const { computer, cloud } = teacher.phone
  const [today, tomorrow] = [cloudDay(Date.now()), cloudDay(Date.now() + DAY_MS)]

  // The first day: a phone and nothing else. The computer comes afterwards.
  const owner = await registerAndTypeClass(teacher)
  await callRollAlone(teacher, { absent: '李梓涵' })
  computer.control.signIn(owner)
  await moveWorkOver(teacher)

  // A lesson, in which one answer of the computer gets lost and one score is refused at first.
  await enterLesson(teacher)
  await callRoll(teacher, { absent: '张子轩' })
  computer.control.dropNextReply()
  await givePoints(teacher, ['王浩宇', '刘宇轩'])
  await runClassTest(teacher, { accepted: ['王浩宇', '98'], refusedAtFirst: ['李梓涵', '120'] })

  // Test days: in the gym there is Wi-Fi, on the far field none, and there the system ends the app again and again.
  await recordFitness(teacher, { 王浩宇: '130', 李梓涵: '131' })
  await teacher.goBack()
  await recordEntrance(teacher, { 王磊: '170', 李明: '171' })
  await teacher.goBack()
  await recordTermEnd(teacher, { 王浩宇: '140', 李梓涵: '141' })
  await teacher.goBack()
  await waitForEmptyOutbox(teacher)
  const fromTheGym = computer.received().length

  const walkBack = await teacher.leaveWifi()
  await recordFitness(teacher, { 张子轩: '132' })
  await teacher.startAppAnew()
  await recordFitness(teacher, { 刘宇轩: '133' })
  await teacher.goBack()
  await recordEntrance(teacher, { 张伟: '172', 刘洋: '173' })
  await teacher.startAppAnew()
  await recordTermEnd(teacher, { 张子轩: '142', 刘宇轩: '143' })
  await teacher.startAppAnew()
  expect(computer.received()).toHaveLength(fromTheGym)
  await walkBack()
  await expect.poll(() => computer.received().length, PATIENCE).toBe(fromTheGym + 6)
  await waitForEmptyOutbox(teacher)

  // After school she coaches a team, which lives in the cloud. A mother has a phone of her own.
  await foundTeam(teacher, ['王浩宇', '李梓涵', '张子轩'])
  await takeAttendance(teacher, { absent: '张子轩' })
  const invitation = await inviteParent(teacher, '李梓涵')
  const mother = await askForLeave(teacher.phone, invitation, { date: tomorrow, reason: '看牙医' })
  await approveLeave(teacher, '看牙医')
  await mother.findsLeaveApproved()

  // The term ends, and the phone goes to a colleague of another school.
  await analyseClass(teacher, { records: 4 })
  await waitForEmptyOutbox(teacher)
  await handPhoneTo(teacher, trialAccess.otherTeacherPhone)
  await findNothingOf(teacher, /五（3）班|九年级1班|李梓涵|松涛小学|看牙医/)

  const books = computerBooks(computer)
  expect(books.classSizes).toEqual({ 五年级3班: 45, 七年级2班: 45, 九年级1班: 45 })
  expect(books.unbooked).toEqual([])
  expect(books.records).toEqual({
    rollcall: 2,
    points: 2,
    classscore: 2,
    fitness: 4,
    entrance: 4,
    final: 4,
  })
  // The computer began with one roll call of its own, at which 陈俊杰 was absent.
  expect(books.timesCalled).toEqual(Array(45).fill(3))
  expect(books.absences).toEqual(['李梓涵 1', '张子轩 1', '陈俊杰 1'])
  expect(books.points).toEqual(['王浩宇 1', '刘宇轩 1'])
  expect(books.classTest).toEqual(['王浩宇 98', '李梓涵 120'])
  expect(books.fitness).toEqual(['王浩宇 130', '李梓涵 131', '张子轩 132', '刘宇轩 133'])
  expect(books.entrance).toEqual(['王磊 170', '李明 171', '张伟 172', '刘洋 173'])
  expect(books.termEnd).toEqual(['王浩宇 140', '李梓涵 141', '张子轩 142', '刘宇轩 143'])
  expect(cloudBooks(cloud, owner)).toEqual({
    marks: [
      `${today} morning 张子轩 absent`,
      `${today} morning 李梓涵 on_time`,
      `${today} morning 王浩宇 on_time`,
      `${tomorrow} morning 李梓涵 leave`,
    ],
    leaves: [`${tomorrow} morning 李梓涵 approved`],
  })
})
