/*
 * Draws the class as buttons from which the next student is picked. The pupils pass through
 * EntryControls, which decides which of them reach the list, and each cell then follows the
 * session's signals for its own score, pressed state and refusal. A pick goes back through the
 * session's entry, which may turn it down.
 */
import '../../../../../kit/ui/scores/student.css'
import { useComputed } from '@preact/signals'
import { useLayoutEffect, useRef } from 'preact/hooks'
import { Avatar } from '../../../../../kit/ui/avatar.tsx'
import { PE_ENTRY_CONTROLS as EntryControls } from '../../../score-entry/controls/entry-controls.tsx'
import type { RowStanding } from '../records/standing.ts'
import type { ClassTestSession } from '../session.ts'
import type { Pupil } from '../test/class-test.ts'
import { scoreText } from './results.ts'

/** The class, to pick the next student from. It scrolls by itself, so that the page stays where it is. */
export function StudentList({ session }: { session: ClassTestSession }) {
  const list = useRef<HTMLDivElement>(null)
  // Runs once after mounting and before painting, so the list opens with the pressed student in
  // view. Later picks do not scroll it.
  useLayoutEffect(() => {
    list.current?.querySelector('[aria-pressed="true"]')?.scrollIntoView({ block: 'nearest' })
  }, [])
  // The index serves as the cell's key, so a cell keeps its identity when EntryControls passes on
  // fewer students.
  const students = session.pupils.map((pupil, at) => ({
    pupil,
    at,
    student_uid: pupil.uid,
    name: pupil.name,
    student_number: pupil.number,
  }))
  return (
    <section class="m-block" aria-label="学生名单" data-after-run="">
      <EntryControls students={students}>
        {(found) => (
          <div class="m-stus class-students" ref={list}>
            {found.map(({ pupil, at }) => (
              <Student key={at} pupil={pupil} session={session} />
            ))}
          </div>
        )}
      </EntryControls>
    </section>
  )
}

function Student({ pupil, session }: { pupil: Pupil; session: ClassTestSession }) {
  const { uid, name, number, gender } = pupil
  // Only the cell whose words change is drawn again.
  const score = useComputed(() =>
    scoreWords(session.standings.value.get(uid), session.item.value.preset.unit),
  )
  // The computed yields a boolean, so a change of the current student redraws the two cells that
  // flip rather than the whole class.
  const current = useComputed(() => session.test.value.current === uid).value
  const pick = async () => {
    // The list stays open when choose resolves to false.
    if (await session.entry.choose(pupil)) session.listOpen.value = false
  }
  const refused = useComputed(() => session.standings.value.get(uid)?.refused !== undefined).value
  // A refusal outranks a score: a student whose correction was refused gets the warning look
  // although an earlier score is still shown.
  const look = refused ? ' warn' : score.value ? ' done' : ''
  return (
    <button
      type="button"
      class={`m-stu${look}`}
      aria-pressed={current}
      aria-label={`选择学生 ${name}${score.value && `，${score.value}`}`}
      onClick={() => void pick()}
    >
      <Avatar name={name} />
      <b>{name}</b>
      <small>
        {score.value || (
          <>
            {gender} <span class="m-num">{number}</span>
          </>
        )}
      </small>
    </button>
  )
}

/** The score as the list shows it; empty for a student who has none. */
function scoreWords(standing: RowStanding | undefined, unit: string): string {
  if (!standing) return ''
  // A refusal also hides the unsent mark. With 8.1 shown in 秒 and only unsent set, the words are
  // “8.10 秒 · 未发”.
  const { shown, refused, unsent } = standing
  const score = shown === undefined ? '电脑没收下' : `${scoreText(shown, unit)} ${unit}`
  return `${score}${refused ? ' · 修改没收下' : unsent ? ' · 未发' : ''}`
}
