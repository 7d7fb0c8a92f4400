/*
 * Draws the line on which one athlete's score is typed, read and graded. The draft's inputs hold
 * the text; score, grade and the reading in seconds are worked out from it on each draw. Typing
 * and clearing both write to the draft, and the changed signal brings the row back with the new
 * text.
 */
import { computed } from '@preact/signals'
import { useMemo } from 'preact/hooks'
import { isBlank } from '../../../../../kit/plain-data.ts'
import { Avatar } from '../../../../../kit/ui/avatar.tsx'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { classLabel } from '../../../../catalogue/class-labels.ts'
import { gradeOf, parseScoreInput } from '../../../../catalogue/scores.ts'
import type { Athlete } from '../../../../store/state.ts'
import { ScoreField, secondsReading } from '../../score-field.tsx'
import { inputOf } from '../../typed-scores.ts'
import type { Entry } from '../session.ts'
import './rows.css'

/**
 * Looked up by the item's `inputType`, so a new input type needs its hint here.
 */
const PLACEHOLDERS = { count: '0', rating: '8.5', time: '00.00', dist: '0.00' }
const GRADE_WORDS = { excellent: '优', pass: '达', fail: '待' }

/** It follows its own athlete's input only, so a key draws no other row again. */
export function ScoreRow({ entry, athlete }: { entry: Entry; athlete: Athlete }) {
  const { services, place, draft } = entry
  const { key, inputType } = place.item
  // The memo keeps one computed across draws; it is built anew when the draft or the athlete
  // changes, otherwise the row would go on following the old one.
  const text = useMemo(
    () => computed(() => inputOf(draft.inputs.value, athlete.id)),
    [draft, athlete.id],
  ).value
  const score = parseScoreInput(text, inputType)
  // The test is for null, so a score of 0 is still graded. Reading the thresholds here redraws
  // graded rows when they change.
  const grade = score === null ? null : gradeOf(key, score, services.store.scoreThresholds.value)
  const type = (typed: string) => draft.fill({ [athlete.id]: typed })
  return (
    <div class="entry-row" data-grade={grade}>
      <Avatar name={athlete.name} />
      <span class="m-grow">
        <b>{athlete.name}</b>
        <small>
          <span>{classLabel(athlete)}</span>
          <span>{secondsReading(text, inputType)}</span>
        </small>
      </span>
      <button
        type="button"
        class="entry-clear"
        aria-label={`清除${athlete.name}的成绩`}
        tabIndex={-1}
        disabled={isBlank(text)}
        onClick={() => type('')}
      >
        <Icon name="cancel" />
      </button>
      <ScoreField
        label={`${athlete.name}的成绩`}
        inputType={inputType}
        placeholder={PLACEHOLDERS[inputType]}
        text={text}
        onType={type}
      />
      <span class="entry-grade">
        <small>等级</small>
        <b>{grade ? GRADE_WORDS[grade] : '--'}</b>
      </span>
    </div>
  )
}
