import type { Message } from '../../../recording/messages.ts'
import type { ClassTest, Pupil } from './class-test.ts'
import { isEmpty } from './draft.ts'

interface Found {
  test: ClassTest
  pupils: readonly Pupil[]
  /** It was begun on another day, and is of that day. */
  isOld: boolean
  /** What was stored here is no test, and was moved aside. */
  movedAside: boolean
  rosterChanged: boolean
  startNew(): void
}

/** What the teacher should know of the test that an earlier visit has left. */
export function noticeOf({
  test,
  pupils,
  isOld,
  movedAside,
  rosterChanged,
  startNew,
}: Found): Message | undefined {
  const warn = (text: string): Message => ({ tone: 'warn', text })
  if (movedAside) return warn('手机里的旧测试草稿无法读取，原内容已保留')
  if (isEmpty(test)) return undefined
  if (isOld) {
    const action = { label: '开始新一次测试', press: startNew }
    return { ...warn(`这是 ${test.date} 的测试，新成绩会记在那一天`), action }
  }
  if (!rosterChanged || test.rows.length + test.laps.length === 0) return undefined
  const gone = test.rows.filter(({ student_uid }) => !pupils.some(({ uid }) => uid === student_uid)).length
  const left = gone > 0 ? `；${gone} 人已不在名单，成绩照常发到电脑` : ''
  return warn(`名单已变化，仍在名单里的学生的成绩已保留，请核对${left}`)
}
