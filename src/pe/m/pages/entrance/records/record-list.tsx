/*
 * Shows the project's attempts twice: one row for each attempt on the phone, and beside the
 * computer's scores one record for each student. Both draw on the session's standing, which groups
 * attempts and gives their verdicts, and both count by the same rule of who is expected. Rows also
 * start a new attempt or withdraw one, and every withdrawal here passes through one function that
 * gives feedback on success.
 */
import '../../../../../kit/ui/scores/score-row.css'
import { useComputed } from '@preact/signals'
import { useEffect, useRef } from 'preact/hooks'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import type { EntranceProject } from '../../../../entrance/standard.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { ScoreListRecord } from '../../../score-entry/list/score-list.tsx'
import { summaryText } from '../../../score-entry/list/summary.ts'
import { ComputerScores } from '../../../score-page/computer-scores.tsx'
import { PEPageFeedback } from '../../../shell/feedback/page-feedback.ts'
import { shownValue } from '../entry/results.ts'
import type { EntranceSession } from '../session.ts'
import { distinctName } from '../work/pupils.ts'
import type { Attempt } from '../work/state.ts'
import { isExpected, LISTED_AT_ONCE, listRecord, statusText, summaryOf } from './listing.ts'
import type { Withdrawing } from './withdrawing.ts'

interface Props {
  session: EntranceSession
  hub: MHub
}

/** Every attempt at the project, with how far it has come. */
export function RecordList({ session, hub }: Props) {
  const { book, standing, unfolded } = session
  const [project, listed] = [book.project.value, standing.listed.value]
  // Counts the attempts cut from the front of the list. With 130 listed and 60 unfolded, 70 are
  // hidden; one press raises unfolded to 120 and leaves 10. The maximum keeps a short list from
  // giving a negative slice start, which would count from the end.
  const earlier = Math.max(0, listed.length - unfolded.value)
  const unfold = () => {
    unfolded.value += LISTED_AT_ONCE
  }
  return (
    <details id="correction-panel" data-score-list="1" open>
      <summary class="m-who">
        <b>本项目成绩</b>
        <span>
          <span id="rn">{listed.length} 条</span>
          <Icon name="expand_more" />
        </span>
        <Summary session={session} />
      </summary>
      <div class="m-lanes" id="rows">
        <p class="m-muted">补测点「再录一次」。已提交成绩不能直接改写，请先撤销错误记录，再重新登记。</p>
        {earlier > 0 && (
          <div>
            <Button look="small ghost" onPress={unfold}>
              显示更早的成绩（还有 {earlier} 条）
            </Button>
          </div>
        )}
        {project &&
          listed
            .slice(earlier)
            .map((attempt) => (
              <Row
                key={attempt.record.record_id}
                session={session}
                hub={hub}
                attempt={attempt}
                project={project}
              />
            ))}
        {listed.length === 0 && <p class="m-muted">还没有登记成绩</p>}
      </div>
    </details>
  )
}

/**
 * A component of its own, so a changed count redraws this line without the whole list.
 */
function Summary({ session }: Pick<Props, 'session'>) {
  const { standing } = session
  const text = useComputed(() => {
    // Gives one entry for each student and distinct verdict. A student with two committed attempts
    // and one queued yields two entries, and counts once as entered, once as queued and once as
    // unsettled.
    const states = [...standing.byPupil.value].flatMap(([studentUid, attempts]) =>
      [...new Set(attempts.map(standing.verdict))].map((state) => ({ studentUid, state })),
    )
    return summaryText(summaryOf(states, expectedOf(session)))
  })
  return <small>{text.value}</small>
}

function Row({ session, hub, attempt, project }: Props & { attempt: Attempt; project: EntranceProject }) {
  const { exam, standing, entry, withdrawing } = session
  const { record } = attempt
  // Only the row whose words change is drawn again.
  const state = useComputed(() => standing.verdict(attempt)).value
  const remark = useComputed(() => standing.remark(attempt)).value
  const name = useRef<HTMLElement>(null)
  useEffect(() => {
    // The cancel function is the effect's cleanup, so the press handler is dropped when the row
    // goes or its attempt changes; otherwise an old handler could withdraw the wrong attempt.
    if (name.current) return hub.press(name.current, () => void withdraw(withdrawing, attempt)).cancel
    return undefined
  }, [hub, withdrawing, attempt])
  // May find nobody. The row then shows the name kept in the record, and recording again does
  // nothing.
  const pupil = exam.pupils.ownerOf(record)
  const retest = () => {
    if (pupil) void entry.pick(pupil)
  }
  const { text, unit } = shownValue(record, project)
  // Besides the key of the buttons, this is how goToRecord finds the row and its withdraw button,
  // so the attributes below must keep their names.
  const id = record.record_id
  return (
    <div class="m-score m-lap" data-record-id={id} data-student-uid={record.student_uid} data-state={state}>
      <b ref={name}>{pupil ? distinctName(pupil) : record.name}</b>
      <span class="m-num">
        {text} {unit && <small>{unit}</small>}
      </span>
      <span class="m-status" data-state={state} data-score-status={id}>
        {statusText(attempt, state)}
      </span>
      {remark && <p class="entrance-remark">{remark}</p>}
      <span class="m-row">
        <button type="button" class="m-btn ghost small" data-retest={id} onClick={retest}>
          再录一次
        </button>
        <button
          type="button"
          class="m-btn ghost small"
          data-del={id}
          onClick={() => void withdraw(withdrawing, attempt)}
        >
          撤销
        </button>
      </span>
    </div>
  )
}

/** What the computer holds of the project. Of a student's attempts on the phone it shows the latest, as the computer does. */
export function ComputerPanel({ session, hub }: Props) {
  const { exam, book, standing, computer } = session
  // Handed over as a function, so the signals are read when the scores panel asks for the records.
  const records = (): ScoreListRecord[] => {
    const project = book.project.value
    // The empty array makes flatMap skip a student without attempts instead of passing on
    // undefined.
    const latest = [...standing.byPupil.value.values()].flatMap((attempts) => attempts.at(-1) ?? [])
    return project ? latest.map((attempt) => listRecord(attempt, project, standing.verdict(attempt))) : []
  }
  // Eligibility peeks at the project and so does not subscribe to it, whereas the summary reads
  // its value and does.
  return (
    <ComputerScores
      hub={hub}
      computer={computer}
      booked={standing.booked.value}
      records={records}
      eligible={({ student_uid }) => isExpected(exam.pupils.byKey(student_uid), book.project.peek())}
      summary={(listed) => summaryOf(listed, expectedOf(session))}
    />
  )
}

async function withdraw(withdrawing: Withdrawing, attempt: Attempt): Promise<void> {
  // Feedback is given only when the withdrawal reports success; a declined or failed one leaves
  // the panel as it is.
  if (await withdrawing.withdraw(attempt)) PEPageFeedback.result(document.getElementById('correction-panel'))
}

/**
 * Without a project nobody is expected, so entered and remaining are both 0. If 20 pupils are
 * expected and 12 of them have a record, 8 remain. The project is read as a value, so a computed
 * that calls this follows a change of project.
 */
const expectedOf = ({ exam, book }: EntranceSession) =>
  exam.pupils.all.filter((pupil) => isExpected(pupil, book.project.value))
