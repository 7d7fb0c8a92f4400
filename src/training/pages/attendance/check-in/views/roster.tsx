/*
 * Lists the visible athletes as cards under a head with the progress and the photo button. The
 * cards, the count and the progress line follow the same `visible` list and chosen half day. When
 * that list is empty, `Nobody` tells apart loading, a failed read, no chosen team and a team
 * without members.
 */
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { EmptyState } from '../../../../../kit/ui/status/empty-state.tsx'
import { SESSION_LABELS } from '../../../../catalogue/attendance-schedule.ts'
import { useTraining } from '../../../../use-training.ts'
import { RetryStrip } from '../../../../widgets/retry-strip.tsx'
import { Skeleton } from '../../../../widgets/skeleton.tsx'
import { tally } from '../marks.ts'
import type { CheckIn } from '../session.ts'
import { AthleteCard } from './athlete-card.tsx'
import { PhotoButton } from './photos.tsx'

/** Its head stays in sight with the photo button, which so covers no card's buttons. */
export function Roster({ checkIn }: { checkIn: CheckIn }) {
  const athletes = checkIn.visible.value
  return (
    <section>
      <div class="check-in-head">
        <div class="m-grow">
          <h2>
            学员名单 <span class="m-muted">{`共 ${athletes.length} 人`}</span>
          </h2>
          <Progress checkIn={checkIn} />
        </div>
        <PhotoButton checkIn={checkIn} />
      </div>
      <ul class="check-in-cards">
        {athletes.map((athlete) => (
          <AthleteCard key={athlete.id} checkIn={checkIn} athlete={athlete} session={checkIn.session.value} />
        ))}
      </ul>
      {athletes.length === 0 && <Nobody />}
    </section>
  )
}

function Progress({ checkIn: { visible, register, session, scheduled, cutoff } }: { checkIn: CheckIn }) {
  // Without training in this half day there is nothing left to mark, so the line names neither a
  // count nor a cutoff.
  if (!scheduled.value) return <small>{`今日无${SESSION_LABELS[session.value]}训练`}</small>
  const { unmarked } = tally(visible.value, register.marks.value[session.value])
  return <small>{`${unmarked > 0 ? `未标记 ${unmarked}` : '已全部标记'} · 截止 ${cutoff.value}`}</small>
}

/**
 * The order of the cases matters: loading comes first, so that an unfinished read is not taken for
 * a failed one or an empty team. With 12 member ids and no known athletes the retry strip appears;
 * with no member ids in a chosen team, the hint to add some.
 */
function Nobody() {
  const { store, navigation } = useTraining()
  const noneKnown = store.athletes.value.length === 0
  // If athletes are already known, a reload shows no skeleton.
  if (store.loading.value) return noneKnown ? <Skeleton rows={4} height={72} /> : null
  // A team with members is not empty just because the school's athletes could not be read.
  const unread = noneKnown && (!store.currentTeamId.value || store.teamMemberIds.value.length > 0)
  if (unread) return <RetryStrip onPress={() => store.fetchAthletes()}>未加载到学生，点此重试</RetryStrip>
  if (!store.currentTeamId.value) return null
  return (
    <div class="m-block">
      <EmptyState icon="groups" title={`「${store.currentTeam.value?.name || '当前队伍'}」还没有队员`} />
      <Button look="ghost" onPress={() => navigation.navigateTraining('/pages/teams/index')}>
        去「队伍」添加队员
      </Button>
    </div>
  )
}
