/*
 * Turns the state of one item's work into words: where the latest submission stands, and what the
 * draft still needs. Both functions only read signals and the hub's receipts, so a caller can run
 * them on each draw.
 */
import type { Message } from '../../../recording/messages.ts'
import type { Desk } from '../desk.ts'
import type { ItemWork } from '../work/item.ts'

/** Where the latest submission is: in a sentence, and in a few words for the foot of the page. */
export interface Feedback extends Message {
  short: string
}

const REASON_LENGTH = 120

export function feedbackOf({ hub }: Desk, { commits, standing }: ItemWork): Feedback | undefined {
  const message = commits.latest.value
  if (!message) return undefined
  const { qid, results, meta } = message
  // The message counts only while each of its results is still the one last sent for that student.
  // Once a later submission replaces even one, the ids differ and no feedback is given.
  if (Object.keys(results).some((key) => standing.sent.value.get(key)?.qid !== qid)) return undefined
  const label = `（${meta.label}）`
  switch (standing.verdict(qid)) {
    case 'committed':
      return { tone: 'ok', text: `电脑已保存成绩${label}`, short: '电脑已保存' }
    case 'failed': {
      // An empty reason falls back to the fixed advice, and a long one is cut to 120 characters.
      const reason = (hub.receipt(qid)?.reason || '请在原电脑核对').slice(0, REASON_LENGTH)
      return {
        tone: 'warn',
        text: `电脑未能保存：${reason}；手机原件已保留`,
        short: '电脑未保存 · 手机原件保留',
      }
    }
    case 'received':
      return { tone: 'warn', text: `已发到电脑，待确认${label}`, short: '已发到电脑 · 待确认' }
    case 'local':
      return { tone: 'warn', text: `成绩只在手机，连接电脑后再传${label}`, short: '已存手机 · 尚未配对' }
    default:
      return {
        tone: 'warn',
        text: `成绩只在手机，连接原电脑后自动补传${label}`,
        short: '已存手机 · 待核对原电脑',
      }
  }
}

/** What the draft still holds, or else how many have been recorded. */
export function progressText({ sheet, standing }: ItemWork): string {
  const rows = sheet.rows.value
  // Rows without a student come first: with three rows, one of them unassigned, the text speaks of
  // that one.
  const unassigned = rows.filter(({ assigned }) => !assigned).length
  if (unassigned > 0) return `${unassigned} 条成绩还没选学生`
  if (rows.length > 0) return `${rows.length} 条成绩待保存`
  const recorded = standing.sent.value.size
  return recorded > 0 ? `本项目已录 ${recorded} 人` : '尚未录入'
}
