import type { MHub } from '../../../hub/mhub-api.ts'
import type { Say } from '../../../recording/messages.ts'
import type { PageLife } from '../../../recording/page-life.ts'
import { runText } from '../run/heat.ts'
import { confirms } from '../words.ts'
import type { Book } from './book.ts'
import { distinctName, type Pupil } from './pupils.ts'
import { rowKey } from './sheet.ts'

interface Deps {
  hub: Pick<MHub, 'sheet'>
  life: Pick<PageLife, 'wait'>
  book: Book
  pupils: readonly Pupil[]
  /** The page's own timing is open. */
  isTiming(): boolean
  say: Say
}

/**
 * Frees an item that work done under earlier rules of the task keeps closed. No page shows that work again: the question
 * tells all of it, so that the teacher can note it down or enter it anew.
 */
export async function setOutdatedAside({ hub, life, book, pupils, isTiming, say }: Deps): Promise<void> {
  const opened = book.opened.peek()
  if (!opened.outdated) return
  if (isTiming()) return say('bad', '请先结束本轮计时，再移出旧成绩')
  const { laps, results } = opened.outdated
  const nameOf = (key: string) => {
    const pupil = pupils.find((one) => one.key === key)
    return pupil ? distinctName(pupil, pupils) : ''
  }
  const entries = [
    ...results.map((row) => `${nameOf(rowKey(row)) || row.name}\u00a0${row.raw}`),
    ...laps.map(({ key, seconds }) => {
      const runner = nameOf(key) || (key ? '名单外学生' : '未选学生')
      return `${runner}\u00a0${runText(seconds, opened.item.unit)}`
    }),
  ]
  const question = `任务变化前有 ${entries.length} 条成绩没有提交，移出后不再显示，需要的请先记下`
  const asking = confirms(hub, question, '移出并继续录入', entries.join('、'))
  const agreed = await life.wait(asking).catch(() => false)
  if (!agreed || opened !== book.opened.peek()) return
  if (book.setOutdatedAside('旧成绩未能移出，仍保留在手机里，请重试')) say('ok', '已移出，可以继续录入')
}
