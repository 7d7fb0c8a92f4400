/*
 * Saves the visible scores in one go, or gives all visible athletes the same value. Filling only
 * changes the draft; a later save sends it.
 */
import { hasInput, inputOf } from '../../typed-scores.ts'
import type { Entry } from '../session.ts'

/** Sends the scores of all visible athletes; those outside the filters stay in the draft. */
export function saveList(entry: Entry): Promise<void> {
  const { draft, roster, saving } = entry
  return saving.run(async () => {
    await saving.sendScores(saving.rowsOf(roster.visible.peek()), () => {
      // Says what the save did not cover. Hidden athletes are mentioned before leftover pasted
      // text, and outside integrated training the notice is emptied.
      draft.notice.value = entry.services.navigation.isIntegratedTraining() ? whatIsLeft(entry) : ''
    })
  })
}

function whatIsLeft({ draft, roster }: Entry): string {
  const hidden = roster.hidden.peek()
  if (hidden > 0) return `本次只提交可见成绩，筛选外仍有 ${hidden} 人待提交。`
  return draft.pasteText.peek() ? '本次成绩已保存，智能录入仍有原文待核对。' : ''
}

/** Gives every visible athlete the first score that is typed, when the coach confirms it. */
export async function fillSameValue({ services, place, draft, roster, saving }: Entry): Promise<void> {
  const { overlays } = services
  const inputs = draft.inputs.peek()
  const visibleIds = () => roster.visible.peek().map(({ id }) => id)
  const ids = visibleIds()
  // Goes by roster order, not by time of typing: with a blank and b at 14, the value is 14.
  const first = ids.find((id) => hasInput(inputs, id))
  if (first === undefined) return overlays.toast('请先在任意一行输入成绩')

  const value = inputOf(inputs, first).trim()
  const sameContext = draft.watch()
  const confirmed = await overlays.confirm({
    title: '确认同值填充',
    content: `将以 ${value} ${place.item.unit} 填入 ${place.item.label} 当前可见 ${ids.length} 人，已有输入也会覆盖。`,
    confirmText: '确认填充',
  })
  if (!confirmed) return
  // The coach agreed to one value for a known set of athletes. If context, inputs or visible ids
  // changed while the question was open, nothing is filled.
  const asAsked = sameContext() && draft.inputs.peek() === inputs && visibleIds().join() === ids.join()
  if (!asAsked || saving.busy.peek()) return overlays.toast('名单或录分内容已变化，请重新核对')
  draft.fill(Object.fromEntries(ids.map((id) => [id, value])))
  overlays.toast(`已按「${value}」填充全部 ${ids.length} 人`)
}
