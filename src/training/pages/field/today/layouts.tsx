/*
 * Arranges the day's training page in two ways, one for use inside a host and one for a plain
 * browser. Both receive the same plans read and sessions and pass them to PlanCard. The host's
 * arrangement can also start a session, while the browser's leads to attendance and score entry
 * and starts nothing itself.
 */
import coach from '../../../../kit/ui/art/teacher-m.svg'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Card } from '../../../../kit/ui/layout/card.tsx'
import { ListRow } from '../../../../kit/ui/layout/list-row.tsx'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import { WEEKDAY_LABELS } from '../../../catalogue/attendance-schedule.ts'
import { weekdayUtc8 } from '../../../catalogue/utc8-dates.ts'
import { useCurrentSchool } from '../../../page-kit/role.ts'
import type { TeamPlans } from '../../../page-kit/use/plans.ts'
import { useTraining } from '../../../use-training.ts'
import { TeamContextBar } from '../../../widgets/team/context-bar.tsx'
import { PlanCard } from './plan-card.tsx'
import { startTraining, type TodaySession } from './session.ts'

interface LayoutProps {
  read: TeamPlans
  /**
   * Already narrowed to today by the page; the counts and the choice of start button rely on that.
   */
  sessions: readonly TodaySession[]
}

/**
 * Limits the lines, not the count: with 7 sessions the note says 7 and the card lists 5.
 */
const MOST_IN_BROWSER = 5

/** The header already has title and team, so the page begins with the work. */
export function WithinHost({ read, sessions }: LayoutProps) {
  const services = useTraining()
  const { store, navigation } = services
  // The number of sessions decides where training starts. With two or more, each line in the plan
  // card gets its own button and the lower card only points there. With one, the lower card's
  // button starts it. With none, the same button passes undefined, and startTraining goes on with
  // or begins a temporary session.
  const several = sessions.length > 1
  const [first] = sessions
  // Used only for one session or none; with several, the card's note sends the coach to the lines
  // above.
  const oneOrNone = first ? '带入今日课次、队伍与项目，进入记录页' : '无计划也能开始：只需队伍、项目、日期'
  return (
    <>
      <PlanCard
        title="今日课次"
        note={`${sessions.length} 节`}
        read={read}
        sessions={sessions}
        emptyText={
          store.currentTeamId.value
            ? '今天没有排课，可以直接开始临时训练。'
            : '还没有选择队伍。请先在上方选择队伍，再看本队今日课表。'
        }
        onStart={several ? (planned) => startTraining(services, planned) : undefined}
      />
      <div class="m-lanes">
        <ListRow
          icon="how_to_reg"
          title={<b>签到</b>}
          note="到场与签到：到/未到、迟到、请假、休训点一下"
          onPress={() => navigation.navigateTraining('/pages/attendance/index')}
        />
      </div>
      <Card
        title={first ? '本次训练' : '临时训练'}
        note={several ? '今天有多节课，请在上方点「开始本节」' : oneOrNone}
      >
        {!several && (
          <Button icon="play_arrow" onPress={() => startTraining(services, first)}>
            {first ? '开始训练' : '开始临时训练'}
          </Button>
        )}
      </Card>
      <div class="m-lanes">
        <ListRow
          icon="history"
          title={<b>最近记录</b>}
          note="历史成绩、趋势与待确认提交"
          onPress={() => navigation.navigateTraining('/pages/analysis/index')}
        />
      </div>
    </>
  )
}

export function InBrowser({ read, sessions }: LayoutProps) {
  const { env, navigation } = useTraining()
  // The weekday is taken as counting from 1 and the labels from 0, so day 1 picks the first label.
  const weekday = WEEKDAY_LABELS[weekdayUtc8(env.clock.now()) - 1]
  // The hook useCurrentSchool is called within this markup. It must stay outside any condition or
  // callback, or the order of hooks would change between renders.
  return (
    <>
      <h2 class="m-bigtitle">
        训练
        <small>{`${weekday} · 今天练什么、用什么，都在这`}</small>
      </h2>
      <TeamContextBar />
      <div class="today-banner m-now">
        <p class="m-grow">
          <small>{useCurrentSchool()?.name || '校园训练'}</small>
          <b>今天，一起练好每一步</b>
        </p>
        <img src={coach} alt="3D教练插画" />
      </div>
      <PlanCard
        title="今日计划"
        note={`${weekday} · ${sessions.length} 节`}
        read={read}
        sessions={sessions.slice(0, MOST_IN_BROWSER)}
        emptyText="今天没有排课，可直接签到、录成绩。"
      />
      <section class="m-block">
        <SectionHead title="今天按顺序做" />
        <div class="m-lanes">
          <ListRow
            title={<b>① 签到</b>}
            note="默认全到，缺勤、迟到、请假点一下；可合影签到"
            onPress={() => navigation.navigateTraining('/pages/attendance/index')}
          />
          <ListRow
            title={<b>② 录成绩</b>}
            note="可逐行输入；计时请用下方秒表"
            onPress={() => navigation.navigateTraining('/pages/scores/index')}
          />
        </div>
      </section>
    </>
  )
}
