/*
 * Lays out the open exam: project choice, messages, work left elsewhere, timing, typed entry,
 * records and the computer's scores. The parts share one session and pass nothing to each other
 * directly; they meet in its signals. The project in the book steers the page, since a run brings
 * the timing panel, and the live board needs some project to be chosen. The region change is
 * passed through to the project choice.
 */
import './entrance.css'
import { useComputed } from '@preact/signals'
import type { Env } from '../../../../kit/env/env.ts'
import { ScoreFrame, type ScorePlace } from '../../score-page/frame.tsx'
import { timingSource } from '../../score-page/heat/timing-key.ts'
import { TimingLeftHere } from '../../score-page/run/left-here.tsx'
import { RopeCue } from '../../score-page/run/rope-cue.tsx'
import { Said } from '../../score-page/said.tsx'
import { UnsentElsewhere } from '../../score-page/unsent-elsewhere.tsx'
import { ManualEntry } from './entry/entry-card.tsx'
import { LiveBoard } from './entry/live-board.tsx'
import { Foot } from './foot.tsx'
import { ExamChoice, MoreButton } from './head.tsx'
import { ComputerPanel, RecordList } from './records/record-list.tsx'
import { isRun, timedOf } from './run/heat.ts'
import { RunPanel } from './run/panel.tsx'
import type { EntranceSession } from './session.ts'
import { distinctName } from './work/pupils.ts'

interface Props {
  env: Pick<Env, 'session' | 'clock'>
  session: EntranceSession
  place: ScorePlace
  changeRegion(): void
}

export function EntrancePage({ env, session, place, changeRegion }: Props) {
  const { exam } = session
  // Read as a value during drawing, so choosing another project draws the page again.
  const project = session.book.project.value
  // Reduced to yes or no inside the computed, so the page is drawn again when a timed project
  // appears or goes, not when one replaces another.
  const isTimedHere = useComputed(() => session.timedProject() !== undefined).value
  return (
    <ScoreFrame
      place={place}
      actions={<MoreButton env={env} exam={exam} />}
      foot={<Foot session={session} />}
    >
      <ExamChoice session={session} place={place} changeRegion={changeRegion} />
      <div id="submission-state" class="entrance-said">
        <Said message={session.message} notice={session.notice} />
      </div>
      <LeftWork session={session} />
      {project && isRun(project) ? (
        <RunPanel session={session} project={project} />
      ) : (
        // A timing of a project that is still there, begun in another tab, is left alone.
        !isTimedHere && <TimingLeftHere />
      )}
      <ManualEntry session={session} />
      <RopeCue
        item={project?.unit === '次' && !project.manual_only ? project.name : ''}
        context={project ? timingSource(timedOf(exam, project)) : ''}
        field="raw"
      />
      <RecordList session={session} hub={place.hub} />
      {project && <LiveBoard session={session} project={project} />}
      <ComputerPanel session={session} hub={place.hub} />
    </ScoreFrame>
  )
}

/** Times of another project, or else a typed result that doesn't stand in the field, with the way there. */
function LeftWork({ session: { heat, entry, choice } }: Pick<Props, 'session'>) {
  // Both signals are read before either return, so the strip follows both even while one hides the
  // other.
  const [timed, typed] = [heat.elsewhere.value, entry.left.value]
  // Unsent times come first; a typed result left behind is offered once there are none.
  if (timed) return <UnsentElsewhere label={timed.name} onGo={() => choice.chooseProject(timed)} />
  if (!typed) return null
  const label = `${typed.project.name} · ${distinctName(typed.pupil)}`
  // A typed result belongs to a student as well as a project, so the way back goes through the
  // entry, not through the project choice alone.
  return <UnsentElsewhere label={label} onGo={() => entry.goTo(typed)} />
}
