import type { Message } from '../../../recording/messages.ts'
import type { TestBook } from './book.ts'
import type { Pupil } from './class-test.ts'
import type { TestDays } from './days.ts'
import { isEmpty } from './draft.ts'

const warn = (text: string, action?: Message['action']): Message => ({ tone: 'warn', text, action })

interface Found {
  book: TestBook
  days: TestDays
  pupils: readonly Pupil[]
  startNew(): void
}

/** What the teacher should know of the test that an earlier visit has left. */
export function leftBehindNotice({ book, days, pupils, startNew }: Found): Message | undefined {
  const test = book.test.value
  if (book.kept.value.movedAside) return warn('手机里的旧测试草稿无法读取，原内容已保留')
  if (isEmpty(test)) return undefined
  if (days.isOld(test)) {
    return warn(`这是 ${test.date} 的测试，新成绩会记在那一天`, { label: '开始新一次测试', press: startNew })
  }
  if (!book.found.value?.rosterChanged || test.rows.length + test.laps.length === 0) return undefined
  const gone = test.rows.filter(({ student_uid }) => !pupils.some(({ uid }) => uid === student_uid)).length
  const left = gone > 0 ? `；${gone} 人已不在名单，成绩照常发到电脑` : ''
  return warn(`名单已变化，仍在名单里的学生的成绩已保留，请核对${left}`)
}

interface Trouble {
  /** Why nothing can be added any more. */
  blocked: string
  /** Why some scores could not leave the test. */
  stuck: string
  /** Those can only be scores of an earlier visit. */
  inherited: boolean
  reload(): void
  sendAgain(): void
}

/** What keeps the work from going on, with the way out. */
export function troubleNotice({
  blocked,
  stuck,
  inherited,
  reload,
  sendAgain,
}: Trouble): Message | undefined {
  if (blocked) return warn(blocked, { label: '刷新', press: reload })
  const lead = inherited ? '成绩仍在手机里：' : '成绩已保留，请重试保存：'
  return stuck ? warn(lead + stuck, { label: '重试', press: sendAgain }) : undefined
}
