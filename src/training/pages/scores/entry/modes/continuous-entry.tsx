/*
 * Draws continuous entry: one score row with a save button, and below it the record list of the
 * visible athletes. Whose turn it is comes from `turns`, while inputs, attempts and saved ids come
 * from the entry, so this view holds no score state. Picking an athlete in the list changes the
 * turn, and saving passes it on.
 */
import { useRef } from 'preact/hooks'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { parseScoreInput } from '../../../../catalogue/scores.ts'
import { inputOf } from '../../typed-scores.ts'
import { type RecordListRow, TrainingRecordList } from '../rows/record-list.tsx'
import { ScoreRow } from '../rows/score-row.tsx'
import type { Entry } from '../session.ts'
import type { OneByOne } from './one-by-one.ts'

/** The athlete whose turn it is, and below how far the team has come. */
export function ContinuousEntry({ entry, turns }: { entry: Entry; turns: OneByOne }) {
  const turn = useRef<HTMLDivElement>(null)
  const athlete = turns.current.value
  const next = turns.next.value
  const busy = entry.saving.busy.value
  const goingOn = next ? `保存并下一位（${next.name}）` : '保存并完成本队'

  function choose(athleteId: string): void {
    turns.choose(athleteId)
    // The list can be long, so the entry row is brought back into view after a choice made further
    // down.
    turn.current?.scrollIntoView({ block: 'center' })
  }

  return (
    <>
      <div class="m-block" ref={turn}>
        {athlete && (
          <div class="m-lanes">
            <ScoreRow entry={entry} athlete={athlete} />
          </div>
        )}
        <Button busy={busy} disabled={!athlete} onPress={turns.saveAndGoOn}>
          {busy ? '保存中...' : goingOn}
        </Button>
      </div>
      <TrainingRecordList
        athletes={entry.roster.visible.value}
        rows={recordListRows(entry)}
        onEdit={choose}
        onSelect={choose}
      />
    </>
  )
}

function recordListRows({ place: { item }, draft, roster, saving }: Entry): RecordListRow[] {
  // Confirmed rows and those still without a confirmed result are merged first, then divided by
  // athlete, so one athlete can have attempts of both states.
  const attempts = [
    ...saving.confirmed.value.map((row) => ({ ...row, state: 'confirmed' as const })),
    ...draft
      .attempts()
      .snapshot()
      .map(({ last }) => ({ ...last, state: 'pending' as const })),
  ]
  return roster.visible.value.map(({ id }) => ({
    athleteId: id,
    event: item.key,
    score: parseScoreInput(inputOf(draft.inputs.value, id), item.inputType),
    attempts: attempts.filter(({ athleteId }) => athleteId === id),
    saved: saving.savedIds.value.has(id),
  }))
}
