/*
 * Shows the scores of the current team's members, a portion at a time, each row leading to its
 * athlete. The page waits for a chosen team that is ready before `TeamHistory` mounts, so nothing
 * is read earlier. The records come from `readHistory`, and `lineOf` turns each into text.
 */
import { useLayoutEffect, useState } from 'preact/hooks'
import { failureText } from '../../../../kit/text/failure-text.ts'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { ListRow } from '../../../../kit/ui/layout/list-row.tsx'
import { EmptyState } from '../../../../kit/ui/status/empty-state.tsx'
import { Wait } from '../../../../kit/ui/status/notice.tsx'
import { useSchoolScope } from '../../../page-kit/scope.ts'
import { useLoad } from '../../../page-kit/use/load.ts'
import { useRequireAuth } from '../../../page-kit/use/require-auth.ts'
import { useTraining, useTrainingStore } from '../../../use-training.ts'
import { RetryStrip } from '../../../widgets/retry-strip.tsx'
import { TrainingTeamState } from '../../../widgets/team/team-state.tsx'
import { type HistoryRecord, lineOf, readHistory } from './session.ts'

const AT_A_TIME = 30

export function ScoreHistory() {
  useRequireAuth()
  const { currentTeamId, teamStatus } = useTrainingStore()
  const ready = currentTeamId.value !== null && teamStatus.value === 'ready'
  return <div class="m-main">{ready ? <TeamHistory /> : <TrainingTeamState />}</div>
}

function TeamHistory() {
  const services = useTraining()
  const scope = useSchoolScope()
  const memberIds = services.store.teamMemberIds.value
  // The members are a dependency of the load, so a changed team is read again. The waiting line
  // shows only while there are no records to show.
  const {
    value: records,
    error,
    loading,
    reload,
  } = useLoad(scope, [memberIds], () => readHistory(services, memberIds))
  // With 70 records the list grows from 30 to 60 to 90; `slice` stops at the end, and the button
  // goes because 70 is not above 90.
  const [shown, setShown] = useState(AT_A_TIME)
  // Another scope or member list starts again at the first portion, before the screen is painted.
  useLayoutEffect(() => setShown(AT_A_TIME), [scope, memberIds])

  return (
    <>
      <p class="m-muted">按本队当前队员查看原成绩；旧记录未保存队伍归属时，不推断为本队当时课次。</p>
      {loading && !records && <Wait>读取中…</Wait>}
      {error && (
        <RetryStrip onPress={reload}>{`${failureText(error, '读取失败，请重试')} · 点此重试`}</RetryStrip>
      )}
      {!error && records?.length === 0 && <EmptyState icon="history" title="当前范围暂无成绩" />}
      <div class="m-lanes">
        {records?.slice(0, shown).map((record) => (
          <Row key={record.id} record={record} />
        ))}
      </div>
      {records && records.length > shown && (
        <Button look="ghost" onPress={() => setShown(shown + AT_A_TIME)}>
          加载更多
        </Button>
      )}
    </>
  )
}

function Row({ record }: { record: HistoryRecord }) {
  // Names come from the athletes' signal, so a row fills in when they arrive.
  const { store, navigation } = useTraining()
  const { who, item, score, when } = lineOf(record, store.athletes.value)
  // Encoded so that a character such as `&` in the id cannot end the parameter.
  const route = `/packages/athleteScores/index?athleteId=${encodeURIComponent(record.athleteId)}`
  const title = (
    <>
      <b>{who}</b>
      <br />
      {`${item} · `}
      <span class="m-num">{score}</span>
    </>
  )
  return <ListRow title={title} note={when} onPress={() => navigation.navigateTraining(route)} />
}
