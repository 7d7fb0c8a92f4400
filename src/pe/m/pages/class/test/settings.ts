import { errorText } from '../../../../../kit/text/error-text.ts'
import type { Say } from '../../../recording/messages.ts'
import type { FormDrafts } from '../../../shell/drafts/store.ts'
import type { Entry } from '../entry/entry.ts'
import type { KeptTest, TestBook } from './book.ts'
import type { ClassTest } from './class-test.ts'
import type { TestDays } from './days.ts'
import type { ItemMemory } from './item-memory.ts'
import { type ClassTestItem, plainItem, presetNamed, type TestItem } from './items.ts'

/** What a test is: its item, its date, and that a new one begins. Each refusal says what to finish first. */
export interface Settings {
  chooseItem(preset: ClassTestItem): Promise<boolean>
  /** Gives the item a name of the teacher's own; an empty one takes it away. */
  nameItem(name: string): boolean
  chooseDate(date: string): boolean
  startNewTest(): Promise<boolean>
  /** Opens the test of an item, whatever the present one still holds. */
  use(item: TestItem): void
}

interface Deps {
  drafts: FormDrafts
  scope: string
  book: TestBook
  days: Pick<TestDays, 'following'>
  memory: ItemMemory
  entry: Entry
  /** A lesson's tests keep its date. */
  inLesson: boolean
  mayRecord(): boolean
  isRosterStale(): boolean
  stopwatchOpen(): boolean
  /** Hands over what is still in the test; false when something stays. */
  allSent(kept: KeptTest): Promise<boolean>
  isDone(test: ClassTest): boolean
  say: Say
  /** Another test stands on the screen. */
  opened(): void
}

export function createSettings(deps: Deps): Settings {
  const { drafts, scope, book, memory, entry, mayRecord, stopwatchOpen, say, opened } = deps
  const refuse = (reason: string) => {
    say('warn', reason)
    return false
  }
  const use = (item: TestItem) => {
    memory.note(item)
    book.open(item)
    opened()
  }

  /** The finished test stays on the phone until the computer has confirmed all of it. */
  const archive = ({ id, now }: KeptTest): string => {
    if (deps.isDone(now.peek())) return ''
    try {
      const draft = drafts.read<object>('class', id, scope)
      if (!draft) return '原草稿读取失败'
      // The id of its draft is all that tells of the test's lesson.
      drafts.write('class-session', now.peek().sessionId, { ...draft, draftId: id }, scope)
      return ''
    } catch (error) {
      return errorText(error, '手机存储不可用')
    }
  }

  return {
    use,

    async chooseItem(preset) {
      const { preset: now, name } = book.item.peek()
      if (!mayRecord() || (preset === now && name === now.name)) return false
      if (stopwatchOpen()) return refuse('请先结束当前计时，再切换项目；已有成绩会保留')
      const kept = book.kept.peek()
      const unsaved = entry.hasUnsaved() || book.test.peek().laps.length > 0
      if (unsaved || !(await deps.allSent(kept)) || kept !== book.kept.peek()) {
        return refuse('本项目还有未保存的输入或计次，请先保存或清除后再切换项目')
      }
      if (kept.trouble.peek() && !kept.change(kept.now.peek())) {
        return refuse('当前草稿未能保存，请重试后再切换项目')
      }
      use(plainItem(preset))
      say('ok', '切换成功，各项目成绩已分别保存在手机里', { ms: 4000 })
      return true
    },

    nameItem(typed) {
      const { preset, name } = book.item.peek()
      const { rows, laps } = book.test.peek()
      const next = typed.trim() || preset.name
      if (next === name || !mayRecord()) return next === name
      if (rows.length > 0 || laps.length > 0 || entry.hasUnsaved() || stopwatchOpen()) {
        return refuse('当前项目已有计时或成绩，提交后再修改项目名')
      }
      const known = presetNamed(next)
      if (known) memory.forgetOwn()
      use(known ? plainItem(known) : { preset, name: next })
      return true
    },

    chooseDate(date) {
      const test = book.test.peek()
      if (!date || date === test.date || deps.inLesson || !mayRecord()) return false
      if (stopwatchOpen() || test.laps.length > 0) {
        return refuse('先结束计时并保存或清除本轮计时，再修改日期')
      }
      if (test.rows.length > 0) return refuse('已录成绩保留原日期，开始新一次测试后可改日期')
      if (entry.hasUnsaved()) return refuse('请先保存或清除当前输入，再修改日期')
      return book.change({ ...test, date })
    },

    async startNewTest() {
      if (deps.isRosterStale()) {
        return refuse('电脑端名单已更新，请先把本组成绩提交并刷新名单，再开始新一次测试')
      }
      if (!mayRecord()) return false
      if (stopwatchOpen()) {
        return refuse('计时还没结束：请先点「结束」这一轮（暂停也算未结束），再开始新一次测试')
      }
      if (book.test.peek().laps.length > 0) return refuse('请先保存或清除本轮计时，再开始新一次测试')
      if (entry.hasUnsaved()) return refuse('还有未保存的输入，请先保存或清除后再开始新一次测试')
      const kept = book.kept.peek()
      if (!(await deps.allSent(kept)) || kept !== book.kept.peek()) {
        return refuse('还有成绩没保存好，请先点这些学生保存，再开始新一次测试')
      }
      const trouble = archive(kept)
      if (trouble) return refuse(`之前的成绩未能保存，请重试：${trouble}`)
      if (!book.change(deps.days.following(book.test.peek()))) return false
      opened()
      const { date } = book.test.peek()
      const { name } = book.item.peek()
      say('ok', `已开始新一次测试：本组待提交已清空，项目仍是「${name}」，日期 ${date}；请点学生开始录入`, {
        ms: 6000,
      })
      return true
    },
  }
}
