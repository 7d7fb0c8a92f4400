/*
 * Decides whether smart entry may open and builds the options it then runs with. The caller asks
 * `whyNoScoreSheet` first and goes on only when the answer is empty. The options keep a snapshot
 * of the athletes and members from the opening, and `apply` refuses its rows once the people
 * differ from it. Accepted rows travel as one object: it is written to the vault and flushed
 * first, and only then becomes the live draft.
 */
import { isBlank } from '../../../../../kit/plain-data.ts'
import type { SmartEntryOptions } from '../../../../../pe/m/score-entry/text/options.ts'
import type { SmartEntryPerson } from '../../../../../pe/m/score-entry/text/parse.ts'
import { classLabel } from '../../../../catalogue/class-labels.ts'
import { parseScoreInput } from '../../../../catalogue/scores.ts'
import { WATCHDOG_MS, withWatchdog } from '../../../../page-kit/navigation/watchdog.ts'
import type { Athlete } from '../../../../store/state.ts'
import { hasInput, inputOf } from '../../typed-scores.ts'
import type { Entry } from '../session.ts'

const BLOCKED: Partial<Record<Athlete['status'], string>> = {
  injured: '伤病队员，请核对状态',
  leave: '休训队员，请核对状态',
}

/** Why smart entry cannot be opened now; empty when it can. */
export function whyNoScoreSheet({ services, draft, review, roster, saving }: Entry): string {
  // The first reason that holds is the one shown: an unsettled submission comes before an unready
  // draft, and an empty list comes last.
  if (saving.busy.peek() || draft.attempts().pending() > 0) return '请先核对上一笔提交结果'
  if (!services.vault.trainingStorageReady() || !draft.loaded.peek() || review.checking.peek()) {
    return '请先确认当前队伍的草稿'
  }
  return roster.visible.peek().length === 0 ? '请先选择有队员的队伍或调整筛选条件' : ''
}

/** Smart entry for the visible athletes. What it takes goes into the draft; nothing is sent. */
export function scoreSheetOptions(entry: Entry, onTaken: () => void): SmartEntryOptions {
  const { services, place, draft, review, roster, saving } = entry
  const { env, store, vault, overlays } = services
  const { label, unit, inputType } = place.item
  const ofTeam = place.teamId !== null && place.teamOnly
  const sameContext = review.reviewCurrent()
  // One string of the athletes and, for a team-only entry, the member ids, so that two moments
  // compare by content. Without a team-only entry the second part is `false`, and a change of
  // members does not count.
  const people = () => JSON.stringify([store.athletes.peek(), ofTeam && store.teamMemberIds.peek()])
  const peopleAtOpening = people()

  const isCurrent = () =>
    sameContext() &&
    !saving.busy.peek() &&
    !review.checking.peek() &&
    draft.loaded.peek() &&
    vault.trainingStorageReady()

  function personOf(athlete: Athlete): SmartEntryPerson {
    const saved = saving.savedIds.peek().has(athlete.id) ? '本次已保存成绩' : ''
    // A typed value wins over the note that a score was saved. An input of blanks trims to nothing
    // and so lets the note through.
    return {
      key: athlete.id,
      name: athlete.name,
      detail: classLabel(athlete),
      existing: inputOf(draft.inputs.peek(), athlete.id).trim() || saved,
      blocked: BLOCKED[athlete.status] ?? '',
    }
  }

  function restoreDraft(): void {
    try {
      draft.saveDraft()
    } catch {
      // The coach is told of the first failure, and the next key writes the draft anew.
    }
  }

  const apply: SmartEntryOptions['apply'] = async (rows, accepted, stillHere, rest) => {
    // All refusals stand before the first write, so a rejected list leaves the stored draft as it
    // was.
    if (!stillHere() || draft.attempts().pending() > 0 || people() !== peopleAtOpening) {
      throw new Error('队伍或名单已变化，请重新核对')
    }
    const typed = draft.inputs.peek()
    // One athlete with input is enough to refuse the whole list; nothing typed is overwritten.
    if (rows.some(({ person }) => hasInput(typed, person.key))) throw new Error('已有录分草稿，请先核对')
    const inputs = { ...typed, ...Object.fromEntries(rows.map(({ person, value }) => [person.key, value])) }
    const taken = { inputs, pasteText: rest, pasteMode: false }
    try {
      draft.saveDraft(taken)
      await withWatchdog(env.clock, vault.flushTrainingStorage(), WATCHDOG_MS, '本机草稿保存超时')
    } catch {
      // The live draft is edited only further down, so it still holds the state before these rows,
      // and saving it replaces the stored attempt.
      if (stillHere()) restoreDraft()
      throw new Error('本机草稿保存未确认，原文保留，请重试。')
    }
    // The wait may outlast the entry. By now the rows are in the stored draft, so the message
    // sends the coach back to check it there.
    if (!stillHere()) throw new Error('当前队伍已变化，请回原队核对草稿')
    for (const row of rows) accepted(row)
    draft.edit(taken)
    draft.notice.value = `已加入 ${rows.length} 人，本机草稿待提交。${isBlank(rest) ? '' : '其余原文留在智能录入中。'}`
    onTaken()
  }

  return {
    scope: () => (isCurrent() ? JSON.stringify([draft.key, draft.definition]) : ''),
    warn: (message) => overlays.toast(message),
    title: [ofTeam ? store.currentTeam.peek()?.name : '当前筛选名单', label, place.date]
      .filter(Boolean)
      .join(' · '),
    unit,
    action: '加入录分表',
    note: '先存本机草稿，核对后再提交。',
    closeOnSuccess: true,
    initialText: draft.pasteText.peek(),
    example: inputType === 'count' ? '张三126次，李四98次' : '张三 13.5，李四 14.2',
    onDraft: (pasteText) => draft.edit({ pasteText }),
    roster: () => roster.visible.peek().map(personOf),
    validate(text) {
      const score = parseScoreInput(text, inputType)
      // The parsed score must equal the number that the text spells. For "12a" `Number` gives NaN,
      // which equals nothing, so it is refused whatever the parser returns.
      if (score !== Number(text)) return { issue: '请按当前项目的单位和精度填写' }
      return { value: String(score), preview: `${score} ${unit}` }
    },
    apply,
  }
}
