import { expect } from 'vitest'
import { fifthGrade } from '../../stand-ins/computer/school/roster.ts'
import { type } from '../support/fitness.ts'
import { PATIENCE, type Teacher } from './teacher.ts'

type Score = [student: string, score: string]

/** Today she teaches the fifth grade only; the lesson that is on announces itself. */
export async function enterLesson(teacher: Teacher): Promise<void> {
  const { schedule } = teacher.phone.computer.school
  for (const lesson of schedule) Object.assign(lesson, { classId: fifthGrade.id, className: fifthGrade.name })
  await teacher.startAppAnew()
  await teacher.tap('关闭提醒')
  await teacher.page.locator('#home-schedule .m-now').getByRole('button', { name: '进入' }).tap()
  await teacher.see('正在操作：')
}

export async function callRoll(teacher: Teacher, { absent }: { absent: string }): Promise<void> {
  await teacher.tap('点名签到，')
  await teacher.tap(`${absent}，当前到齐`)
  await teacher.tap(/^提交点名/)
  await teacher.see(`请核对补测：${absent}（缺勤）`)
}

/** Goes on from the roll call, and returns to it without waiting for the computer. */
export async function givePoints(teacher: Teacher, students: readonly string[]): Promise<void> {
  await teacher.tap('去课堂积分')
  for (const name of students) {
    await teacher.tap(`给 ${name}，`)
    // Waiting for the undo line to name this student keeps the next tap from overtaking this one.
    await teacher.see(`撤销对象：${name}`)
  }
  await teacher.tap('返回课堂')
}

export async function runClassTest(
  teacher: Teacher,
  { accepted, refusedAtFirst }: { accepted: Score; refusedAtFirst: Score },
): Promise<void> {
  const { computer } = teacher.phone
  const scores = () => computer.received().filter((record) => record.type === 'classscore')
  await teacher.tap('去随堂测试')
  await teacher.tap(accepted[0])
  await saveScore(teacher, accepted)
  // The first score must be committed before automatic commits are suspended, and its arrival
  // first makes index 1 below the second score.
  await expect.poll(scores, PATIENCE).toMatchObject([{ state: 'committed' }])

  computer.control.commitAfter(null)
  await saveScore(teacher, refusedAtFirst)
  await expect.poll(scores, PATIENCE).toHaveLength(2)
  const qid = scores()[1]?.qid ?? ''
  await computer.control.refuse(qid)
  computer.control.commitAfter(0)
  await teacher.tap('返回课堂')
  await teacher.see('点名结果')
  await teacher.goBack()
  // The notice has to be seen before the computer accepts the record after all; the score is not
  // typed again.
  await teacher.see('有 1 条记录电脑没收下')
  await computer.control.accept(qid)
}

async function saveScore(teacher: Teacher, [student, score]: Score): Promise<void> {
  // The page moves on by itself after saving, so without this wait the digits could go to the
  // previous student.
  await teacher.page.getByRole('button', { name: new RegExp(`^当前学生.*${student}`) }).waitFor()
  await type(teacher.page, score, '#class-keypad')
  await teacher.tap('保存并下一位')
}
