/*
 * Turns the computer's configuration into what the phone shows of its open to-dos: one summary
 * text, the rows, and a substitute text when there are none. A phone on its own data, and a
 * configuration without rows of schema 1, end early with an explanation instead of rows.
 */
import { fieldsOf, listOf, textOf } from '../../../../kit/plain-data.ts'
import type { HubConfig } from '../../hub/records.ts'
import { mirrorTime } from '../../shell/computer-time.ts'
import { readItem, type TodoItem } from './list.ts'

export interface ComputerTodo extends TodoItem {
  id: string
  version: string
}

/** What the phone can show of the computer's open to-dos. */
export interface Mirror {
  /** How much of them it is, or why there are none. */
  summary: string
  tone?: 'warn'
  rows: ComputerTodo[]
  /** Stands in place of the rows. */
  empty?: string
}

const MOST_ROWS = 100

export function mirrorOf(config: HubConfig): Mirror {
  if (config.__local) return { summary: '连接原电脑后可查看电脑待办；手机草稿单独保留。', rows: [] }
  const todos = fieldsOf(config['todos'])
  if (todos['schema'] !== 1 || !Array.isArray(todos['rows'])) {
    return {
      summary: '当前电脑仅提供待办数量，请更新电脑客户端后查看详情和完成事项。',
      tone: 'warn',
      rows: [],
    }
  }
  const listed = listOf(todos['rows']).map(fieldsOf)
  const rows = listed
    .slice(0, MOST_ROWS)
    .map((row) => ({ ...readItem(row), id: textOf(row['id']), version: textOf(row['version']) }))
  // A count that is missing or is no number becomes 0, so the summary cannot show NaN.
  const count = (name: string) => Number(textOf(todos[name])) || 0
  // Joins what the computer left out with what is cut here: 150 listed rows and `omitted` 0 give 0
  // + 150 - 100 = 50.
  const omitted = count('omitted') + listed.length - rows.length
  const summary = [
    `电脑端未完成 ${count('total')} 条`,
    omitted ? `；当前显示 ${rows.length} 条，另有 ${omitted} 条请在电脑端查看。` : '；以下为电脑原账镜像。',
    count('skipped') ? ` 其中 ${count('skipped')} 条编号或内容格式无法安全同步，请在电脑端核对。` : '',
    config.mirrorAt ? ` 镜像时间：${mirrorTime(config.mirrorAt)}` : '',
  ].join('')
  if (rows.length > 0) return { summary, rows }
  // A total above zero without rows means that to-dos exist which the phone did not get, so the
  // text must not say that there are none.
  return { summary, rows, empty: count('total') ? '这些待办请在电脑端核对' : '电脑端暂无可显示的待办' }
}
