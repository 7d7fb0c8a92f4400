import { fieldsOf, mapsIn, textOf } from '../../../../../kit/plain-data.ts'
import type { HubConfig } from '../../../hub/records.ts'

/** What a teacher wants to have done, from the computer's list or from the phone's draft. */
export interface Todo {
  title: string
  /** Empty: any day. */
  date: string
  clock: string
  note: string
}

const SHOWN = 3
const byText = new Intl.Collator('zh-CN').compare

/** What is still to be done today. `draft` is what the to-do page keeps on the phone until it is sent. */
export function todayTasks(config: HubConfig, draft: unknown, today: string): Todo[] {
  const { schema, rows } = fieldsOf(config['todos'])
  const drafted = openTodos(fieldsOf(draft)['items']).map((todo) => ({
    ...todo,
    note: ['手机草稿待提交', todo.note].filter(Boolean).join(' · '),
  }))
  return [...(schema === 1 ? openTodos(rows) : []), ...drafted]
    .filter(({ date }) => !date || date === today)
    .sort((one, other) => byText(one.date + one.clock, other.date + other.clock))
    .slice(0, SHOWN)
}

/** What the phone cannot show of the computer's list. */
export function todoNotes(config: HubConfig): string[] {
  if (!config['todos'] && config['today']) {
    return ['当前电脑仅提供待办数量，请更新电脑客户端查看详情。']
  }
  const { omitted, skipped } = fieldsOf(config['todos'])
  if (!omitted) return []
  const unreadable = skipped ? `，其中 ${skipped} 条格式无法安全同步` : ''
  return [`另有 ${omitted} 条电脑待办未显示${unreadable}，请在电脑端核对。`]
}

function openTodos(list: unknown): Todo[] {
  return mapsIn(list)
    .filter(({ done }) => !done)
    .map((row) => ({
      title: textOf(row['title']),
      date: textOf(row['date']),
      clock: textOf(row['clock']),
      note: textOf(row['note']),
    }))
}
