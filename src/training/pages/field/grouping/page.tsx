/*
 * Shows the training groups of the chosen team, or of the whole school when no team is chosen, and
 * lets a permitted user generate, clear and adjust them. The groups themselves live in the store;
 * a grouping session, replaced with the scope or the team, guards the reads and writes and says
 * through its signals what may be pressed. Loading runs on a new session, on a change of team
 * status, on a later show and on pull-down. The group list appears only after a confirmed read.
 */
import { useLayoutEffect, useState } from 'preact/hooks'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Chip, ChipRail } from '../../../../kit/ui/controls/chip.tsx'
import { EmptyState } from '../../../../kit/ui/status/empty-state.tsx'
import { Notice, Wait } from '../../../../kit/ui/status/notice.tsx'
import { type EventKey, isBallEvent } from '../../../catalogue/sports.ts'
import { eventLabel } from '../../../catalogue/sub-events.ts'
import { useSchoolScope, useUntilReplaced } from '../../../page-kit/scope.ts'
import { useRequireAuth } from '../../../page-kit/use/require-auth.ts'
import { useLaterShow, useNewest, usePullDown } from '../../../runtime/page/life.ts'
import { useTraining, useTrainingStore } from '../../../use-training.ts'
import { PageHead } from '../../../widgets/page-head.tsx'
import { Switch } from '../../../widgets/switch.tsx'
import { TeamContextBar } from '../../../widgets/team/context-bar.tsx'
import { GroupCard } from './group-card.tsx'
import { eventChoices } from './groups.ts'
import { createGrouping, type GroupingSession } from './session.ts'
import './grouping.css'

const SIZES = [2, 3].map((key) => ({ key, label: `${key} 人组` }))

export function Grouping() {
  useRequireAuth()
  const services = useTraining()
  const { store } = services
  const scope = useSchoolScope()
  const teamId = store.currentTeamId.value
  // A team id can be set while its team is not there. The generate button then stays disabled,
  // because the session would name the whole school in its confirmation.
  const team = store.currentTeam.value
  // The session's guard needs both this session to be in use and the scope to be current, so work
  // begun for a former team or school is told apart from today's.
  const grouping = useUntilReplaced(
    (inUse) => createGrouping(services, () => inUse() && scope.current()),
    [scope, teamId],
  )
  // Reading the team anew empties the store's groups.
  useLayoutEffect(() => void grouping.load(), [grouping, store.teamStatus.value])
  useLaterShow(grouping.load)
  usePullDown(grouping.load)

  const [picked, pick] = useState<EventKey>('sprint')
  const [size, setSize] = useState(2)
  const choices = eventChoices(team?.sport)
  // A picked event that the team's sport does not offer gives way to the first choice, and with no
  // choices the pick itself stands. The pick is not overwritten, so it counts again for a team
  // that offers it.
  const event = (choices.find(({ value }) => value === picked) ?? choices[0])?.value ?? picked
  // The session asks for the wish a second time after the confirmation. Plain values would be
  // those of the render in which the button was pressed, and a change in between would go unseen.
  const wish = useNewest({ event, size })
  const busy = grouping.busy.value
  const mayEdit = grouping.mayEdit.value
  const mayChange = grouping.loaded.value && mayEdit

  return (
    <div class="m-main">
      <TeamContextBar />
      <p class="m-muted">
        {teamId
          ? '仅使用当前队伍的在训队员；各队分组分别保存。'
          : '当前按全校在训队员分组，可在上方选择队伍。'}
      </p>
      {!mayEdit && scope.current() && <Notice tone="warn">当前身份仅可查看分组</Notice>}
      <PageHead label="智能同质分组" title="智能分组">
        {mayChange && store.groups.value.length > 0 && (
          <Button look="small ghost" bad disabled={busy} onPress={grouping.clear}>
            清空
          </Button>
        )}
      </PageHead>
      <ChipRail label="训练项目">
        {choices.map(({ value, label }) => (
          <Chip key={value} chosen={value === event} disabled={busy} onPress={() => pick(value)}>
            {label}
          </Chip>
        ))}
      </ChipRail>
      <Switch options={SIZES} chosen={size} disabled={busy} onChoose={setSize} />
      <Button
        busy={busy}
        disabled={busy || !mayChange || (teamId !== null && !team)}
        hint={isBallEvent(event) ? '按体测综合分自动编组（各测试项组内百分位）' : '按成绩接近度自动编组'}
        onPress={() => grouping.generate(() => wish.current)}
      >
        {busy ? '正在保存...' : '一键生成分组'}
      </Button>
      {scope.current() ? (
        <Groups grouping={grouping} event={event} />
      ) : (
        <Notice>请先登录并选择学校，身份就绪后自动加载</Notice>
      )}
    </div>
  )
}

function Groups({ grouping, event }: { grouping: GroupingSession; event: string }) {
  const groups = useTrainingStore().groups.value
  const [first] = groups
  // Loading is tested first because loaded is false during a read too; the other way round, each
  // read would flash the warning.
  if (grouping.loading.value) return <Wait>正在读取分组...</Wait>
  if (!grouping.loaded.value) {
    const again = (
      <Button look="small" onPress={grouping.load}>
        重新读取分组
      </Button>
    )
    return (
      <Notice tone="warn" action={again}>
        分组读取或调整未确认，请重新读取后操作
      </Notice>
    )
  }
  if (!first)
    return (
      <EmptyState icon="groups" title={grouping.mayEdit.value ? '点击上方按钮生成分组' : '当前暂无分组'} />
    )
  return (
    <>
      <p class="m-muted">{`已保存：${eventLabel(first.event || event)} · 上下箭头将队员移入相邻组，保存成功后生效。`}</p>
      {groups.map((group, at) => (
        <GroupCard key={group.id} grouping={grouping} group={group} position={at + 1} chosenEvent={event} />
      ))}
    </>
  )
}
