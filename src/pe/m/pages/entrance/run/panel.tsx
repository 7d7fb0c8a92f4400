import { useEffect, useRef } from 'preact/hooks'
import { longRunProject } from '../../../../entrance/scoring/raw-result.ts'
import type { EntranceProject } from '../../../../entrance/standard.ts'
import { RunCard } from '../../../score-page/run/card.tsx'
import { RunRoster } from '../../../score-page/run/roster.tsx'
import { RUN_HINTS } from '../../../timing/device/volume-keys.ts'
import type { RunRosterAdapter, RunRosterStudent } from '../../../timing/run-roster/adapter.ts'
import type { RunRosterHandle } from '../../../timing/run-roster/panel.tsx'
import { ownTiming } from '../../../timing/stopwatch/record.ts'
import { PE_SW } from '../../../timing/stopwatch/stopwatch.ts'
import { EstimatedNote } from '../entry/estimated.tsx'
import { lapScore } from '../entry/preview.ts'
import { runText } from '../entry/results.ts'
import type { EntranceSession } from '../session.ts'
import { mayTake, type Pupil } from '../work/pupils.ts'
import type { Attempt } from '../work/state.ts'
import { isRun } from './heat.ts'
import { timingKey, timingSource } from './stopwatch-key.ts'

interface Props {
  session: EntranceSession
  project: EntranceProject
}

/** The stopwatch, and under it the class to tap in finish order. */
export function RunPanel({ session, project, address }: Props & { address: URL }) {
  const { exam, heat } = session
  return (
    <div class="m-block" id="run-card">
      <EstimatedNote project={project} />
      <RunCard
        stopwatch={{
          key: timingKey(exam, project, ownTiming(PE_SW.running()), address),
          label: project.name,
          displayLabel: project.name,
          businessContext: timingSource(exam, project),
          context: '全班',
          motion: true,
          simpleRing: true,
          beforeStart() {
            const reason = heat.refusesStart()
            if (reason) throw new Error(reason)
            return undefined
          },
          onLap: heat.lap,
          onStop(ms, _, { laps }) {
            if (!laps?.length) heat.lap(ms)
          },
        }}
        keys={{ hints: RUN_HINTS, ready: () => isRun(project) && !session.stopped.peek() }}
      >
        {isRun(project) && <Runners key={project.project_id} session={session} project={project} />}
      </RunCard>
    </div>
  )
}

function Runners({ session: { exam, heat, standing }, project }: Props) {
  const handle = useRef<RunRosterHandle | undefined>(undefined)
  // A submitted round has left the list: its taps can no longer be taken back.
  const recorded = standing.listed.value.length
  useEffect(() => handle.current?.clearHistory(), [recorded])
  const adapter: RunRosterAdapter = {
    ...heat.roster(project),
    students: () =>
      exam.pupils.all.map((pupil) => runnerOf(pupil, standing.byPupil.value.get(pupil.refKey), project)),
    score(at) {
      const lap = heat.laps.value[at]
      return lap && lapScore(lap.seconds, project)
    },
    unit: longRunProject(project) ? '分.秒' : '秒',
    doneHint: '点「提交本轮」发到电脑',
  }
  return <RunRoster adapter={adapter} handle={handle} />
}

function runnerOf(
  pupil: Pupil,
  attempts: readonly Attempt[] | undefined,
  project: EntranceProject,
): RunRosterStudent {
  const { refKey: key, number, name, certain } = pupil
  const fastest = attempts && Math.min(...attempts.map(({ record }) => record.raw))
  return {
    key,
    number,
    name,
    off: mayTake(pupil, project) ? (certain ? '' : '名册待核对') : `${project.gender}生项目`,
    done: fastest === undefined ? '' : `已有 ${runText(fastest, project)}`,
  }
}
