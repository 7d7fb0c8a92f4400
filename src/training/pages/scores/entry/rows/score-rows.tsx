/*
 * Draws a score row for each visible athlete, or says why there is none.
 */
import { EmptyState } from '../../../../../kit/ui/status/empty-state.tsx'
import { Skeleton } from '../../../../widgets/skeleton.tsx'
import type { Entry } from '../session.ts'
import { ScoreRow } from './score-row.tsx'

export function ScoreRows({ entry }: { entry: Entry }) {
  const athletes = entry.roster.visible.value
  if (athletes.length === 0) return <Nobody entry={entry} />
  return (
    <div class="m-lanes">
      {athletes.map((athlete) => (
        <ScoreRow key={athlete.id} entry={entry} athlete={athlete} />
      ))}
    </div>
  )
}

function Nobody({ entry: { services, place } }: { entry: Entry }) {
  const { loading, currentTeam } = services.store
  // Loading is asked first: until it ends, an empty list does not mean an empty team. The advice
  // to add members needs both `teamId` and `teamOnly`; otherwise the plain 暂无学生 appears.
  if (loading.value) return <Skeleton height={56} />
  const title =
    place.teamId && place.teamOnly
      ? `「${currentTeam.value?.name ?? '当前队伍'}」还没有队员，请到队员页添加人员，资料可稍后补齐`
      : '暂无学生'
  return <EmptyState icon="groups" title={title} />
}
