import { useSignal } from '@preact/signals'
import { useState } from 'preact/hooks'
import { useRequireAuth } from '../../../page-kit/use/require-auth.ts'
import { useRouteQuery } from '../../../runtime/page/life.ts'
import { TeamContextBar } from '../../../widgets/team/context-bar.tsx'
import { TrainingTeamState, useTeamBlocked } from '../../../widgets/team/team-state.tsx'
import { DraftReviewScreen } from './draft/review-screen.tsx'
import { MatchRecordWorkspace } from './match-mode/workspace.tsx'
import { type RecordMode, RecordModeSwitch, TopRow } from './top-row.tsx'
import { useEntry } from './use-entry.ts'
import { type EntryMode, Workspace } from './workspace.tsx'
import './entry.css'

export interface ScoresProps {
  /** The page is the tab, not the route of its own. */
  integratedTab?: boolean
  /** With match statistics, continuous entry and the field tools. */
  workspace?: boolean
}

/** One score an athlete, for one item and one day. */
export function Scores(props: ScoresProps) {
  useRequireAuth()
  // The bar reads the roster when it appears: taken away during that read, it would come back and read for ever.
  return (
    <>
      <div class="m-main entry-team-bar">
        <TeamContextBar />
      </div>
      <ScoreEntry {...props} />
    </>
  )
}

function ScoreEntry({ integratedTab = false, workspace = false }: ScoresProps) {
  const view = useEntry(integratedTab ? '/pages/scores/index' : '/packages/scoreEntry/index', workspace)
  const { entry } = view
  const blocked = useTeamBlocked()
  const query = useRouteQuery()
  const [recordMode, setRecordMode] = useState<RecordMode>(query.get('mode') === 'match' ? 'match' : 'metric')
  const entryMode = useSignal<EntryMode>('list')
  const { services, place, draft } = entry

  if (draft.key && !draft.loaded.value) return <DraftReviewScreen entry={entry} />
  if (blocked) {
    return (
      <div class="m-main">
        <TrainingTeamState />
      </div>
    )
  }

  const modeSwitch = workspace && <RecordModeSwitch mode={recordMode} onChange={setRecordMode} />
  if (workspace && recordMode === 'match' && place.teamId) {
    const team = services.store.currentTeam.value
    return (
      <div class="m-main entry-page">
        <TopRow modeSwitch={modeSwitch} />
        <MatchRecordWorkspace
          key={`${place.userId} ${place.schoolId} ${place.teamId}`}
          teamId={place.teamId}
          teamSport={team?.sport || 'track'}
          teamName={team?.name ?? ''}
          sessionLabel={place.date}
        />
      </div>
    )
  }
  return <Workspace {...view} full={workspace} entryMode={entryMode} modeSwitch={modeSwitch} />
}
