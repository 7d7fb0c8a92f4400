/*
 * Draws the match block of the growth overview. The matches are loaded for the scope and the
 * current team, joined with the number of submissions still in the outbox, and turned by
 * seasonView into one object that the badge, the notices and the rows all read. Until the load has
 * given a value and the vault is ready there is no such object, and the heading, a neutral badge
 * and the hint stand alone.
 */
import { TextButton } from '../../../../kit/ui/controls/button.tsx'
import { ListRow } from '../../../../kit/ui/layout/list-row.tsx'
import { Badge } from '../../../../kit/ui/status/badge.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import type { SchoolScope } from '../../../page-kit/scope.ts'
import { useLoad } from '../../../page-kit/use/load.ts'
import { useTraining } from '../../../use-training.ts'
import { countUnsent, readMatches, type SeasonMatchView, seasonView } from './season.ts'

export function SeasonSection({ scope }: { scope: SchoolScope }) {
  const services = useTraining()
  const teamId = services.store.currentTeamId.value
  const { value: matches } = useLoad(scope, [teamId], () => readMatches(services, teamId))
  // Drawn again at each change of the vault, where records that wait come and go.
  const vaultOpen = services.vault.state.value.ready
  // A failed read arrives as null and still gets a view, in its error state. Testing for a falsy
  // value instead would leave the badge at 读取中… after a failure.
  const view = matches !== undefined && vaultOpen ? seasonView(matches, countUnsent(services)) : undefined
  // The outbox's error is a sentence, too long for the pill.
  const unreadable = view?.unsent.error

  return (
    <>
      <div class="m-row">
        <h2 class="m-grow">赛季比赛</h2>
        {!(unreadable && view.state === 'ready') && (
          <Badge tone={toneOf(view)}>{view?.status ?? '读取中…'}</Badge>
        )}
        <TextButton onPress={() => services.navigation.navigateTraining('/packages/matches/index')}>
          查看全校比赛 ›
        </TextButton>
      </div>
      {unreadable && <Notice tone="bad">{unreadable}</Notice>}
      <p class="m-muted">
        {teamId
          ? '仅显示当前队伍的比赛。未关联队伍的历史比赛可在全校列表查看。'
          : '未选择队伍，当前显示全校比赛。'}
      </p>
      {view?.state === 'error' && (
        <Notice tone="bad">
          比赛数据加载失败，下拉刷新重试{!unreadable && `（本地待上传 ${view.unsent.count} 条仍保留）`}
        </Notice>
      )}
      {view?.state === 'ready' && <Rows view={view} />}
    </>
  )
}

/**
 * A failed load outranks waiting submissions, so an error with 3 unsent is bad, not warn. An
 * unreadable outbox also counts 0 and would come out good here, which is why the ready section
 * drops the badge for it.
 */
function toneOf(view: SeasonMatchView | undefined) {
  if (!view) return 'neutral'
  if (view.state === 'error') return 'bad'
  return view.unsent.count > 0 ? 'warn' : 'good'
}

/**
 * Drawn for a ready view only. Rows and unsent are independent, so the empty line and the button
 * can appear together.
 */
function Rows({ view: { rows, unsent } }: { view: SeasonMatchView }) {
  const { navigateTraining } = useTraining().navigation
  return (
    <div class="m-lanes">
      {rows.length === 0 && <ListRow title="本赛季暂无已确认比赛" />}
      {rows.map(({ id, line }) => (
        <ListRow
          key={id}
          title={line}
          onPress={() => navigateTraining(`/packages/matches/detail?id=${encodeURIComponent(id)}`)}
        />
      ))}
      {unsent.count > 0 && (
        <button
          type="button"
          class="growth-unsent"
          onClick={() => navigateTraining('/packages/pendingRecords/index')}
        >
          {`待确认提交（${unsent.count} 条 · 待上传）`}
        </button>
      )}
    </div>
  )
}
