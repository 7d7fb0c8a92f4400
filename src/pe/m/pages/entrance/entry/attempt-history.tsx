/*
 * Shows a student's best result and latest attempts, and leads from an attempt to its record in
 * the list. The attempts come from standing under the student's refKey, and bestAttempt chooses
 * among all of them, so the best may be older than those shown. Correcting edits nothing here: it
 * finds the record and tells the teacher to withdraw it and enter the result again.
 */
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { Badge } from '../../../../../kit/ui/status/badge.tsx'
import type { EntranceProject } from '../../../../entrance/standard.ts'
import { goToRecord } from '../places.ts'
import type { EntranceSession } from '../session.ts'
import type { Pupil } from '../work/pupils.ts'
import type { Attempt } from '../work/state.ts'
import { bestAttempt } from './attempts.ts'
import { shownValue } from './results.ts'

interface Props {
  session: EntranceSession
  project: EntranceProject
  pupil: Pupil
}

const SHOWN = 3

/** The student's best result, and the last few attempts with the way to correct each. */
export function AttemptHistory({ session: { standing, unfolded, say }, project, pupil }: Props) {
  const attempts = standing.byPupil.value.get(pupil.refKey) ?? []
  const best = bestAttempt(attempts, project)
  // No attempts means no best one, and the whole block stays away.
  if (!best) return null
  const resultOf = ({ record }: Attempt) => {
    const { text, unit } = shownValue(record, project)
    return `${text} ${unit}`.trim()
  }
  const correct = (attempt: Attempt) => {
    const listed = standing.listed.peek()
    // Unfolds far enough, counted from the end: of 40 listed, the one at index 12 needs 28. The
    // maximum keeps a list that is already open further from folding.
    unfolded.value = Math.max(unfolded.peek(), listed.length - listed.indexOf(attempt))
    // The unfolded rows must be drawn before goToRecord can find the one it looks for.
    requestAnimationFrame(() => {
      if (goToRecord(attempt.record.record_id))
        say('warn', '已定位这次成绩。请先撤销错误记录，再重新登记正确成绩。')
      else say('bad', '没有找到这次成绩，请刷新后再试')
    })
  }
  // Of 5 attempts 2 are skipped and the rest are numbered 3 to 5. With fewer than three, a
  // negative start would make slice drop some, hence the 0.
  const earlier = Math.max(0, attempts.length - SHOWN)
  return (
    <div class="m-block" id="entry-attempt-history">
      <p>
        当前最佳 <b id="bestview">{resultOf(best)}</b>
      </p>
      <div class="m-lanes" id="attempts">
        {attempts.slice(earlier).map((attempt, at) => (
          <div key={attempt.record.record_id}>
            <span>第 {earlier + at + 1} 次</span>
            {attempt === best && <Badge tone="good">当前最佳</Badge>}
            <b class="m-grow">{resultOf(attempt)}</b>
            <button
              type="button"
              class="m-link"
              data-edit-record={attempt.record.record_id}
              aria-label={`更正第${earlier + at + 1}次成绩`}
              onClick={() => correct(attempt)}
            >
              <Icon name="edit" />
            </button>
          </div>
        ))}
      </div>
    </div>
  )
}
