import { computed, signal } from '@preact/signals'
import { failureText } from '../../../../kit/text/failure-text.ts'
import type { ScoreRow } from '../../../records/score-attempts.ts'
import type { Athlete } from '../../../store/state.ts'
import { type BatchFailure, sendBatch } from '../batch-road.ts'
import { inputOf, scoreRows } from '../typed-scores.ts'
import type { ScoreDraft } from './draft/draft.ts'
import { type DraftForm, unsubmittedInputs } from './draft/format.ts'
import { checkLegacyCloudRecords } from './old-drafts/cloud-checks.ts'
import type { EntryPlace, EntryServices } from './place.ts'

export type Saving = ReturnType<typeof createSaving>

/** Sending what is typed, one save at a time, and what has been saved during this visit. */
export function createSaving(services: EntryServices, place: EntryPlace, draft: ScoreDraft) {
  const busy = signal(false)
  const failure = signal<BatchFailure>()
  const confirmed = signal<readonly ScoreRow[]>([])

  /** Runs one way of saving. What it throws is a reason for not sending, and is toasted. */
  async function run(save: () => Promise<void>): Promise<void> {
    if (busy.peek() || !place.current() || (draft.key && !draft.loaded.peek())) return
    busy.value = true
    try {
      await save()
    } catch (error) {
      services.overlays.toast(failureText(error, '保存失败'))
    } finally {
      busy.value = false
    }
  }

  /** True when the rows are booked and have left the draft; `onEmptied` runs in the moment they do. */
  async function sendScores(rows: readonly ScoreRow[], onEmptied?: () => void): Promise<boolean> {
    const athleteIds = rows.map(({ athleteId }) => athleteId)
    const pasted = draft.pasteMode.peek()
    const emptied = (): Partial<DraftForm> =>
      pasted ? { pasteText: '' } : { inputs: unsubmittedInputs(draft.inputs.peek(), rows) }

    failure.value = undefined
    const outcome = await sendBatch(services, {
      rows,
      // Who goes on to another item or day is told of this one all the same.
      live: services.identity.watch(),
      ownsDraft: place.current,
      attempts: draft.attempts(),
      typed: () => [draft.inputs.peek(), draft.pasteText.peek()],
      writeDraft(more) {
        if (!draft.key) throw new Error('未确认成绩尚未可靠读取，原输入保留')
        if (!draft.loaded.peek()) throw new Error('当前成绩页已变化，原输入保留，请返回核对')
        draft.saveDraft({}, more)
      },
      writeEmptied: (attempts) => draft.saveDraft({ ...emptied(), attempts }),
      beforeSending() {
        const takenOver = athleteIds.filter((id) => draft.recoveryMark()?.pendingIds.includes(id))
        return checkLegacyCloudRecords(services, place, takenOver)
      },
      onReceipt: () => draft.markSent(athleteIds),
      onEmptied() {
        draft.edit(emptied())
        if (!pasted) confirmed.value = [...confirmed.peek(), ...rows]
        onEmptied?.()
      },
      savedText: (booked, skipped) =>
        `已录入 ${booked} 条 ${place.item.label}成绩${skipped > 0 ? `（其中 ${skipped} 条此前已保存，未重复）` : ''}`,
    })
    if (outcome?.failure) failure.value = outcome.failure
    return outcome !== undefined && !outcome.failure && !outcome.keepDraft
  }

  function rowsOf(athletes: readonly Athlete[]): ScoreRow[] {
    const inputs = draft.inputs.peek()
    const { item, date } = place
    return scoreRows(
      athletes.map(({ id, name }) => ({ athleteId: id, name, item, text: inputOf(inputs, id) })),
      date,
    )
  }

  return {
    busy,
    failure,
    confirmed,
    savedIds: computed(() => new Set(confirmed.value.map(({ athleteId }) => athleteId))),
    run,
    sendScores,
    rowsOf,
  }
}
