import { type } from '../support/fitness.ts'
import type { Teacher } from './teacher.ts'

/** Skips of the rope by student, in the order of the class list. */
type Skips = Readonly<Record<string, string>>

export async function recordFitness(teacher: Teacher, skips: Skips): Promise<void> {
  await teacher.open('体质健康', '五年级3班')
  await teacher.tap(/▾$/)
  await teacher.tap(/^全校体测[^▾]*$/)
  await teacher.tap(/^跳绳/)
  await beginWithFirst(teacher, '#single-list .m-score', skips)
  await typeInTurn(teacher, '#fitness-keypad', skips)
}

export async function recordEntrance(teacher: Teacher, skips: Skips): Promise<void> {
  await teacher.open('体育中考', '九年级1班')
  await teacher.tap('1分钟跳绳')
  await beginWithFirst(teacher, '#cands > button', skips)
  await typeInTurn(teacher, '#entrance-keypad', skips)
}

export async function recordTermEnd(teacher: Teacher, skips: Skips): Promise<void> {
  await teacher.open('期末成绩', '五年级3班')
  await teacher.tap(/^跳绳/)
  await typeInTurn(teacher, '#final-keypad', skips)
}

const turnOf = ({ page }: Teacher, student: string) => page.locator('button.m-who', { hasText: student })

/** A page that she has worked on before opens where she stopped; a new one lists the class. */
async function beginWithFirst(teacher: Teacher, list: string, skips: Skips): Promise<void> {
  const [student = ''] = Object.keys(skips)
  const listed = teacher.page.locator(list, { hasText: student }).filter({ visible: true })
  await turnOf(teacher, student).or(listed).first().waitFor()
  if (!(await turnOf(teacher, student).isVisible())) await listed.tap()
}

/** The page itself goes on from one student to the next. */
async function typeInTurn(teacher: Teacher, keypad: string, skips: Skips): Promise<void> {
  for (const [student, count] of Object.entries(skips)) {
    await turnOf(teacher, student).waitFor()
    await type(teacher.page, count, keypad)
    await teacher.tap('保存并下一位')
    await turnOf(teacher, student).waitFor({ state: 'detached' })
  }
}
