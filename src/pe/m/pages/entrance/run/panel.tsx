/*
 * Draws the timing card of a run and, inside it, the roster on which runners are matched to laps.
 * `Runners` builds the roster's adapter from two sources: the heat supplies the laps and the ways
 * to change them, the standing supplies the attempts already made. The adapter's functions read
 * signals when called, so new laps and records show up without being passed down.
 */
import { useEffect, useRef } from 'preact/hooks'
import { useFrameLater } from '../../../../../kit/ui/use-frame-later.ts'
import { longRunProject } from '../../../../entrance/scoring/raw-result.ts'
import type { EntranceProject } from '../../../../entrance/standard.ts'
import { HeatCard } from '../../../score-page/heat/card.tsx'
import { RunRoster } from '../../../score-page/run/roster.tsx'
import type { RunRosterAdapter, RunRosterStudent } from '../../../timing/run-roster/adapter.ts'
import type { RunRosterHandle } from '../../../timing/run-roster/panel.tsx'
import { EstimatedNote } from '../entry/estimated.tsx'
import { lapScore } from '../entry/preview.ts'
import { runText } from '../entry/results.ts'
import type { EntranceSession } from '../session.ts'
import { mayTake, type Pupil } from '../work/pupils.ts'
import type { Attempt } from '../work/state.ts'
import { timedOf } from './heat.ts'

interface Props {
  session: EntranceSession
  project: EntranceProject
}

/** The stopwatch, and under it the class to tap in finish order. */
export function RunPanel({ session, project }: Props) {
  const { exam, heat } = session
  return (
    <div class="m-block" id="run-card">
      <EstimatedNote project={project} />
      <HeatCard
        timed={timedOf(exam, project)}
        label={project.name}
        heat={heat}
        ready={() => !session.stopped.peek()}
      >
        <Runners session={session} project={project} />
      </HeatCard>
    </div>
  )
}

function Runners({ session: { exam, heat, standing }, project: chosen }: Props) {
  // Lags behind the chosen project by a frame. Until it catches up, the heat refuses changes to
  // laps from this roster, as the project ids differ.
  const project = useFrameLater(chosen)
  const handle = useRef<RunRosterHandle | undefined>(undefined)
  // The taps of a submitted round, or of another project's, can no longer be taken back.
  const recorded = standing.listed.value.length
  // Follows the number of listed records, so a withdrawal clears the taps as well as a submission
  // does.
  useEffect(() => handle.current?.clearHistory(), [recorded, project])
  const adapter: RunRosterAdapter = {
    ...heat.roster(project),
    students: () =>
      exam.pupils.all.map((pupil) => runnerOf(pupil, standing.byPupil.value.get(pupil.refKey), project)),
    score(at) {
      // A place beyond the last lap has no score and gives undefined.
      const lap = heat.laps.value[at]
      return lap && lapScore(lap.seconds, project)
    },
    unit: longRunProject(project) ? '分.秒' : '秒',
  }
  return <RunRoster adapter={adapter} handle={handle} />
}

/**
 * A student of the wrong sex is marked with the project's gender even if the roster entry is also
 * uncertain; an empty `off` means the student can be tapped.
 */
function runnerOf(
  pupil: Pupil,
  attempts: readonly Attempt[] | undefined,
  project: EntranceProject,
): RunRosterStudent {
  const { refKey: key, number, name, certain } = pupil
  // The lowest raw time is the fastest: 62.5 and 60.1 give 60.1. The attempts must be undefined or
  // hold at least one, since `Math.min` of nothing is Infinity and would be shown as a result.
  const fastest = attempts && Math.min(...attempts.map(({ record }) => record.raw))
  return {
    key,
    number,
    name,
    off: mayTake(pupil, project) ? (certain ? '' : '名册待核对') : `${project.gender}生项目`,
    done: fastest === undefined ? '' : `已有 ${runText(fastest, project)}`,
  }
}
