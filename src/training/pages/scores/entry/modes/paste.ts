/*
 * Turns the pasted text into records and sends them after a confirmation. It is all or nothing:
 * one unreadable line stops the whole list, with up to three problems named.
 */
import { isBlank } from '../../../../../kit/plain-data.ts'
import { tsForDate } from '../../record-date.ts'
import type { Entry } from '../session.ts'
import { readPastedList } from './pasted-list.ts'

const MOST_NAMED = 3

/** Sends the pasted list, when all of it can be read and the coach confirms it. */
export function importPastedList({ services, place, draft, roster, saving }: Entry): Promise<void> {
  const { item } = place
  return saving.run(async () => {
    // Read once, so what is sent is what the coach confirmed, whatever is typed meanwhile.
    const text = draft.pasteText.peek()
    if (isBlank(text)) throw new Error('请先粘贴名单')
    const date = tsForDate(place.date)
    const { scores, problems } = readPastedList(text, roster.visible.peek(), item.inputType)
    if (problems.length > 0) throw new Error(`${problems.slice(0, MOST_NAMED).join('、')}；请修正后再录入`)
    if (scores.length === 0) throw new Error('未识别到有效行')

    const preview = scores.slice(0, MOST_NAMED).map(({ name, score }) => `${name} ${score}`)
    const confirmed = await services.overlays.confirm({
      title: '粘贴确认',
      content: `将录入 ${scores.length} 条 ${item.label} 成绩：${preview.join('、')}${scores.length > MOST_NAMED ? '…' : ''}`,
      confirmText: '确认录入',
    })
    // The coach may have left this entry while the question was open; then nothing is sent.
    if (!confirmed || !place.current()) return
    const rows = scores.map(({ athleteId, score }) => ({ athleteId, score, date, event: item.key }))
    await saving.sendScores(rows)
  })
}
