/*
 * Draws one list item per athlete and event, in the order the rows are handed in. The list finds
 * the athlete for each row and passes both callbacks through. A row holds no scores of its own:
 * its single piece of state is whether earlier attempts are unfolded, and taps go back to the
 * caller as ids.
 */
import { useState } from 'preact/hooks'
import { Avatar } from '../../../../../kit/ui/avatar.tsx'
import { TextButton } from '../../../../../kit/ui/controls/button.tsx'
import { classLabel } from '../../../../catalogue/class-labels.ts'
import type { Athlete } from '../../../../store/state.ts'
import './rows.css'

export interface RecordListRow {
  athleteId: string
  event: string
  /** What is typed, where that is a score. */
  score: number | null
  attempts: readonly { score: number; state: 'confirmed' | 'pending' }[]
  saved: boolean
}

interface Choices {
  onEdit: (athleteId: string, event: string) => void
  onSelect: (athleteId: string) => void
}

export interface TrainingRecordListProps extends Choices {
  athletes: readonly Athlete[]
  rows: readonly RecordListRow[]
}

export const TrainingRecordList = ({ athletes, rows, ...choices }: TrainingRecordListProps) => (
  <ul class="m-lanes">
    {rows.map((row) => {
      const athlete = athletes.find(({ id }) => id === row.athleteId)
      // A row whose athlete is not in `athletes` draws nothing. The key needs both parts because
      // one athlete may have rows for several events, and it keeps the unfolded state with its own
      // row.
      return athlete && <Row key={`${row.athleteId} ${row.event}`} athlete={athlete} row={row} {...choices} />
    })}
  </ul>
)

function Row({ athlete, row, onEdit, onSelect }: Choices & { athlete: Athlete; row: RecordListRow }) {
  const { score, saved, attempts } = row
  const [unfolded, setUnfolded] = useState(false)
  // Shown while `saved` is false. The test is for null, so a typed 0 reads 待保存 and not 未录入.
  const unsaved = score === null ? '未录入' : '待保存'
  return (
    <li class="entry-record" data-saved={saved}>
      <button type="button" class="m-row m-grow" onClick={() => onEdit(athlete.id, row.event)}>
        <Avatar name={athlete.name} />
        <span class="m-grow">
          <b>{athlete.name}</b>
          <small>{classLabel(athlete)}</small>
        </span>
        {score !== null && <span class="m-num">{score}</span>}
      </button>
      {attempts.length > 0 && (
        <TextButton onPress={() => setUnfolded(!unfolded)}>
          {unfolded ? '收起尝试' : `历次 ${attempts.length}`}
        </TextButton>
      )}
      <button type="button" class="entry-record-state" onClick={() => onSelect(athlete.id)}>
        {saved ? '已保存' : unsaved}
      </button>
      {unfolded && (
        <ol>
          {attempts.map((attempt, at) => (
            <li
              key={at}
            >{`${at + 1}. ${attempt.score} · ${attempt.state === 'pending' ? '待确认' : '已保存'}`}</li>
          ))}
        </ol>
      )}
    </li>
  )
}
