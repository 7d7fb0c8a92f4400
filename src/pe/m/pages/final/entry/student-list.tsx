/*
 * Shows the class as a grid of buttons and assigns the tapped pupil to the entry. The list joins
 * pupils with the session's standings: a standing marks a pupil as done or refused, and its
 * absence as still to do. Sorting goes through the session's entry, while EntryControls hands back
 * the students to draw.
 */
import '../../../../../kit/ui/scores/student.css'
import { useLayoutEffect, useRef } from 'preact/hooks'
import { Avatar } from '../../../../../kit/ui/avatar.tsx'
import { SectionHead } from '../../../../../kit/ui/layout/section-head.tsx'
import { PE_ENTRY_CONTROLS as EntryControls } from '../../../score-entry/controls/entry-controls.tsx'
import type { SessionProps } from '../session.ts'
import type { Pupil } from '../work/pupils.ts'
import { resultOf } from '../work/standings.ts'

interface Props extends SessionProps {
  onChosen(): void
}

/** The class, to pick the next student from. It scrolls by itself, so that the page stays where it is. */
export function StudentList({ session, onChosen }: Props) {
  const grid = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    // The current student is brought into view first, then the grid itself. "nearest" moves no
    // further than needed, and the empty dependency list limits this to mounting, so later redraws
    // do not move the page.
    grid.current?.querySelector('[aria-current]')?.scrollIntoView({ block: 'nearest' })
    grid.current?.scrollIntoView({ block: 'nearest' })
  }, [])
  const pupils = session.pupils.value
  const remaining = pupils.length - session.standings.value.size
  // An uncertain pupil is keyed by position in the class, fixed before EntryControls picks or
  // orders students; a certain one by its own key.
  const students = pupils.map((pupil, at) => ({
    ...pupil.student,
    pupil,
    place: pupil.certain ? pupil.key : at,
  }))
  return (
    <section class="m-block">
      <SectionHead title={`全班学生 · 切换 （待录 ${remaining} 人）`} />
      <EntryControls
        students={students}
        order={{ sort: session.sort.value, onSort: session.entry.sortStudents }}
      >
        {(found) => (
          <div id="grid" class="m-stus final-students" ref={grid}>
            {found.map(({ pupil, place }) => (
              <Student key={place} pupil={pupil} session={session} onChosen={onChosen} />
            ))}
          </div>
        )}
      </EntryControls>
    </section>
  )
}

function Student({ pupil, session: { standings, entry }, onChosen }: Props & { pupil: Pupil }) {
  const { key, name, number } = pupil
  const standing = standings.value.get(key)
  const refused = standing?.state === 'failed'
  const has = standing?.row ? '已录入' : '电脑已有成绩'
  // onChosen runs only after assign has agreed; otherwise the list stays as it is.
  const pick = async () => {
    if (await entry.assign(pupil)) onChosen()
  }
  return (
    <button
      type="button"
      class={`m-stu${refused ? ' warn' : standing ? ' done' : ''}`}
      aria-pressed={!!standing}
      aria-current={entry.current.value === pupil || undefined}
      aria-label={`选择 ${name}，${standing ? `${has}，可重新录入更正` : '待录入'}`}
      onClick={() => void pick()}
    >
      <Avatar name={name} />
      <b>{name}</b>
      <small>
        <span class="m-num">{number}</span>{' '}
        {refused ? '电脑未保存' : standing ? `✓ ${resultOf(standing)}` : '待录入'}
      </small>
    </button>
  )
}
