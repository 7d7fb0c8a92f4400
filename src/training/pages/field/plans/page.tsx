/*
 * Lists the plans of the current team as chips and shows the chosen one with its sessions and the
 * score thresholds. The range switch decides whether today's date goes into the plan query, and
 * changing the range, team or scope drops the choice. Loading and trouble can stand above plans
 * that are already there, while the empty state waits for a complete answer without a plan.
 */
import { useEffect, useLayoutEffect, useState } from 'preact/hooks'
import { failureText } from '../../../../kit/text/failure-text.ts'
import { localDate } from '../../../../kit/time/local-date.ts'
import { TextButton } from '../../../../kit/ui/controls/button.tsx'
import { Chip } from '../../../../kit/ui/controls/chip.tsx'
import { EmptyState } from '../../../../kit/ui/status/empty-state.tsx'
import { Wait } from '../../../../kit/ui/status/notice.tsx'
import type { TrainingPlan } from '../../../api/endpoints/plans.ts'
import { useSchoolScope } from '../../../page-kit/scope.ts'
import { useTeamPlans } from '../../../page-kit/use/plans.ts'
import { useRequireAuth } from '../../../page-kit/use/require-auth.ts'
import { useTraining } from '../../../use-training.ts'
import { RetryStrip } from '../../../widgets/retry-strip.tsx'
import { PlanView } from './plan-view.tsx'
import { Thresholds } from './thresholds.tsx'
import './plans.css'

/** One team's plans may share a `ref`. */
const keyOf = ({ ref, name, id }: TrainingPlan) => JSON.stringify([ref ?? id, name])

export function Plans() {
  useRequireAuth()
  const { env, store } = useTraining()
  const scope = useSchoolScope()
  const teamId = store.currentTeamId.value
  const today = localDate(env.clock)
  const [fromToday, setFromToday] = useState(true)
  const [chosen, setChosen] = useState<string>()
  // Today is passed only for the short range; undefined asks for the plans without a starting
  // date.
  const { plans, loading, teamsFailed, error, complete, retry } = useTeamPlans(
    scope,
    fromToday ? today : undefined,
  )
  // A choice missing from the list falls back to the first plan, so a changed list does not leave
  // the page blank. With no plans at all this is undefined.
  const plan = plans.find((one) => keyOf(one) === chosen) ?? plans[0]
  // Missing team data is named before the plan error, since without it the plans cannot be matched
  // to the team.
  const trouble = teamsFailed
    ? '队伍资料尚未取得，暂不能核对本队计划'
    : error && failureText(error, '训练计划加载失败')

  // A layout effect resets the choice before the browser paints, so a key kept from the former
  // team is not seen selecting anything.
  useLayoutEffect(() => setChosen(undefined), [scope, teamId, fromToday])
  useEffect(() => void store.fetchScoreThresholds(), [store, scope, teamId])

  return (
    <div class="m-main">
      <div class="plans-bar">
        {plans.map((one) => (
          <Chip key={keyOf(one)} chosen={one === plan} onPress={() => setChosen(keyOf(one))}>
            {one.name}
          </Chip>
        ))}
        <TextButton onPress={() => setFromToday(!fromToday)}>
          {fromToday ? '只看今天起 ›' : '‹ 显示全部课时'}
        </TextButton>
      </div>
      {loading && <Wait>加载训练计划中…</Wait>}
      {trouble && <RetryStrip onPress={retry}>{`${trouble} · 点此重试`}</RetryStrip>}
      {complete && !plan && (
        <EmptyState
          icon="assignment"
          title="当前范围还没有训练计划"
          hint="在电脑端打开「工作台 → 训练队 → 📋 计划考勤」，建好计划后点「📤 同步到青禾练伴」，这里就能看到每节课的时间、场地和训练内容。"
        />
      )}
      {plan && <PlanView key={keyOf(plan)} plan={plan} today={today} fromToday={fromToday} />}
      {plan && <Thresholds thresholds={store.scoreThresholds.value} />}
    </div>
  )
}
