/*
 * Lists the day's sessions of the current team, each with its time, place and a status pill. The
 * parent supplies the sessions already selected, while the desk supplies the state of the plans
 * they come from. A row's button narrows the ledger filter and then opens the ledger.
 */
import type { TrainingPlan } from '../../api/endpoints/plans.ts'
import { outcomeOfSession, type PlannedSession } from '../../catalogue/team-plans.ts'
import { NO_VALUE } from '../formats.ts'
import { useDesk } from '../use-desk.ts'
import { DeskButton } from '../widgets/button.tsx'
import { Card, Pill } from '../widgets/cards.tsx'
import { EmptyState, WhenRead } from '../widgets/states.tsx'

const STATUS = {
  done: { label: '已完成', tone: 'green' },
  canceled: { label: '已取消', tone: 'slate' },
  skipped: { label: '已跳过', tone: 'slate' },
  ahead: { label: '待执行', tone: 'blue' },
} as const

/**
 * The plans are read here only to tell waiting from empty, which is why the inner function ignores
 * its argument and uses the sessions prop. The row key joins plan id, sequence and start time
 * because one plan can contribute several sessions.
 */
export function TodaySessions({ sessions }: { sessions: readonly PlannedSession<TrainingPlan>[] }) {
  const { plans, openPage, openEntry } = useDesk()
  return (
    <Card
      title="今日课次"
      note="手机端“今日”页使用同一份课次数据"
      action={{ label: '打开成绩台账', onClick: () => openPage('ledger') }}
    >
      <WhenRead read={plans} waiting="正在读取训练计划…">
        {() =>
          sessions.length > 0 ? (
            <ul class="desk-lanes">
              {sessions.map((one) => (
                <SessionRow key={`${one.plan.id} ${one.session.seq} ${one.session.timeStart}`} {...one} />
              ))}
            </ul>
          ) : (
            <EmptyState
              title="今天还没有排课"
              text="课次从训练计划同步；也可以先批量为队员录入成绩。"
              action={{ label: '批量录成绩', onClick: openEntry }}
            />
          )
        }
      </WhenRead>
    </Card>
  )
}

/**
 * The heading takes the first non-empty of focus, session type and plan name. In the line below,
 * group and venue have fallback texts, so only an empty plan name is dropped by the filter.
 */
function SessionRow({ plan, session }: PlannedSession<TrainingPlan>) {
  const { choices, openPage } = useDesk()
  // A status without a recorded outcome counts as still ahead.
  const { label, tone } = STATUS[outcomeOfSession(session.status) ?? 'ahead']
  const showRecords = () => {
    // Spreading the current filter keeps the teacher's other choices and replaces only days; peek
    // reads it without subscribing.
    choices.ledgerFilter.value = { ...choices.ledgerFilter.peek(), days: '90' }
    openPage('ledger')
  }
  return (
    <li>
      <span class="desk-times m-num">
        {session.timeStart || NO_VALUE}
        <small>{session.timeEnd}</small>
      </span>
      <span class="m-grow">
        <b>{session.planFocus || session.sessionType || plan.name}</b>
        <small>
          {[plan.name, session.groupName || '全队', session.venue || '场地待定'].filter(Boolean).join(' · ')}
        </small>
      </span>
      <Pill tone={tone}>{label}</Pill>
      <DeskButton label="看记录" onClick={showRecords} />
    </li>
  )
}
