/*
 * Draws the panels beside a fitness item: live grades of the class, the computer's scores, and the
 * rope results already registered. Each panel calls `useRedrawAfter` and then reads its signals
 * through `peek` or `untracked`, so those reads do not subscribe it to every change. A signal read
 * plainly here would bring such redraws back.
 */
import { untracked } from '@preact/signals'
import { useMemo, useRef } from 'preact/hooks'
import { ScoreRow, type ScoreRowProps } from '../../../../../kit/ui/scores/score-row.tsx'
import { statusLabels } from '../../../score-entry/list/status.ts'
import { FITNESS_LINES } from '../../../score-entry/live-grade/judge.ts'
import { ComputerScores } from '../../../score-page/computer-scores.tsx'
import { LiveGrade } from '../../../score-page/live-grade.tsx'
import type { ItemProps } from '../item-test.ts'
import { isOneMinuteRope } from '../opening/projects.ts'
import { liveGradeUnit, newestGrade, pupilGrades } from './grades.ts'
import { linesSummary, phoneRecords } from './student-rows.ts'
import { useRedrawAfter } from './use-redraw-after.ts'

/** What the latest result is worth, and how the class stands. */
export function ClassGrades({ item }: ItemProps) {
  const { project } = item.sheet
  useRedrawAfter(item)
  const grades = untracked(() => pupilGrades(item.desk, item))
  const seen = useRef<{ grades: typeof grades; latest?: string | undefined }>({ grades })
  // The first draw compares the grades with themselves, so results that were there already are not
  // announced as new. Later, a changed value names its student, and a draw without changes keeps
  // the previous one. The comparison goes by position, so it relies on `pupilGrades` keeping its
  // order.
  seen.current = { grades, latest: newestGrade(seen.current.grades, grades) ?? seen.current.latest }
  return (
    <LiveGrade
      entries={grades}
      latest={grades.find(({ key, own }) => key === seen.current.latest && own !== undefined)}
      lines={FITNESS_LINES}
      total={grades.length}
      unit={liveGradeUnit(project)}
      title={`本班 · ${project.name}`}
    />
  )
}

export function ComputerPanel({ item }: ItemProps) {
  const { desk, sheet, standing, lines } = item
  const { clock, unit } = sheet.project
  useRedrawAfter(item)
  // Only recent submissions that the computer has confirmed count. Their ids are joined into one
  // text below, so the prop stays equal from draw to draw until that set changes.
  const booked = [...standing.sent.peek().values()].filter(
    ({ recent, verdict }) => recent && verdict === 'committed',
  )
  return (
    <ComputerScores
      hub={desk.hub}
      computer={desk.computer}
      booked={booked.map(({ qid }) => qid).join()}
      records={() => phoneRecords(lines.peek(), clock ? '' : unit)}
      eligible={({ student_uid }) =>
        sheet.eligible.some((pupil) => pupil.student_uid === student_uid && !pupil.issue)
      }
      summary={() => linesSummary(lines.peek())}
    />
  )
}

/** Who has skipped how often. */
export function RopeRecords({ item }: ItemProps) {
  const { desk, sheet, standing, lines } = item
  useRedrawAfter(item)
  // This return must stay below the hook call, since hooks have to run in the same order on each
  // draw.
  if (!isOneMinuteRope(sheet.project) || desk.life.ended.value) return null
  // A result sent from the phone goes before the computer's value, and its own state is shown. A
  // student with neither, or with an identity issue, is left out. A sent result without a raw
  // value points to the original record instead of a count.
  const records = lines.peek().flatMap(({ pupil, computerValue, state: sentState }) => {
    const sent = standing.sent.peek().get(pupil.key)
    if (pupil.issue || (!sent && !computerValue)) return []
    const count = sent?.raw === undefined ? '次数请查看原记录' : `${sent.raw} 次`
    return [{ pupil, value: sent ? count : computerValue, state: sent ? sentState : 'committed' } as const]
  })
  return (
    <section
      class="m-lanes fitness-rope"
      id="rope-records"
      aria-label="已登记的跳绳成绩"
      hidden={records.length === 0}
    >
      {records.map(({ pupil, value, state }) => (
        <RopeRecord
          key={pupil.key}
          uid={pupil.key}
          name={pupil.label}
          result={value}
          state={state}
          status={statusLabels[state]}
        />
      ))}
    </section>
  )
}

/** A save draws the one new row, not all that came before it. */
function RopeRecord({ uid, name, result, state, status }: ScoreRowProps) {
  // While the listed values stay equal, the same element is returned and Preact skips the row. A
  // prop added to the row must also join the list, or its changes will not show.
  return useMemo(
    () => <ScoreRow uid={uid} name={name} result={result} state={state} status={status} />,
    [uid, name, result, state, status],
  )
}
