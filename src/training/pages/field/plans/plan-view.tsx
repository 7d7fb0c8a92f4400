/*
 * Renders one training plan: a card of facts, then its weeks with their sessions. The weeks come
 * from weeksOf, and a plan without any shows a notice that depends on the chosen range. PlanView
 * holds which session is open, and each Session only reports a press, so opening one closes the
 * other.
 */
import { useState } from 'preact/hooks'
import { listOf } from '../../../../kit/plain-data.ts'
import { Card } from '../../../../kit/ui/layout/card.tsx'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import { Badge } from '../../../../kit/ui/status/badge.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import type { PlanSession, TrainingPlan } from '../../../api/endpoints/plans.ts'
import { outcomeOfSession } from '../../../catalogue/team-plans.ts'
import { contentOf, sessionDate, weeksOf } from './weeks.ts'

interface PlanViewProps {
  plan: TrainingPlan
  /**
   * Compared with a session's date as plain text, so both must be written the same way.
   */
  today: string
  fromToday: boolean
}

/**
 * Keyed by outcome and not by the status text. A status without a known outcome takes the neutral
 * tone of a planned session, but its own text is still shown.
 */
const TONES = { done: 'good', skipped: 'warn', canceled: 'warn', planned: 'neutral' } as const

export function PlanView({ plan, today, fromToday }: PlanViewProps) {
  // Holds one key for all weeks together. The page keys this component by plan, so another plan
  // starts with everything closed.
  const [expanded, setExpanded] = useState<string>()
  // A week whose volume is 0 or missing shows no load at all. One with volume 5 and no intensity
  // reads 量5 强-.
  const weeks = weeksOf(plan)
  return (
    <>
      <Head plan={plan} />
      {weeks.map(({ weekNo, focus, volume, intensity, sessions }) => (
        <section key={weekNo} class="m-block">
          <SectionHead title={`第 ${weekNo} 周 ${focus ?? ''}`}>
            {volume ? <span class="m-muted">{`量${volume} 强${intensity || '-'}`}</span> : null}
          </SectionHead>
          <ul class="m-lanes">
            {sessions.map((session, at) => {
              // The week number is part of the key because sequence numbers may repeat between
              // weeks. Sequence 2 in week 3 gives "3:2"; without one, the second session gives
              // "3:#1", where the # keeps a position from meeting a real sequence number 1.
              const key = `${weekNo}:${session.seq ?? `#${at}`}`
              const toggle = () => setExpanded(key === expanded ? undefined : key)
              return (
                <Session
                  key={key}
                  session={session}
                  today={today}
                  open={key === expanded}
                  onToggle={toggle}
                />
              )
            })}
          </ul>
        </section>
      ))}
      {weeks.length === 0 && (
        <Notice>{fromToday ? '今天起没有课时——切「显示全部课时」看整期安排' : '该计划还没有课时骨架'}</Notice>
      )}
    </>
  )
}

function Head({ plan }: Pick<PlanViewProps, 'plan'>) {
  // Weeks and sessions are counted from the plan's own lists, not from the weeks drawn below. The
  // date range needs both ends, and slice(5) cuts the year and its hyphen from an ISO date.
  const { name, teamName, goal, startDate, endDate, coach, microcycles, sessions } = plan
  return (
    <Card title={name ?? ''} note={teamName ?? undefined}>
      {goal && <p>{goal}</p>}
      <p class="plans-facts m-muted">
        {startDate && endDate && <span>{`${startDate.slice(5)} ~ ${endDate.slice(5)}`}</span>}
        <span>{`${listOf(microcycles).length} 周 · ${listOf(sessions).length} 节课时`}</span>
        {coach && <span>{`教练 ${coach}`}</span>}
      </p>
    </Card>
  )
}

function Session(props: { session: PlanSession; today: string; open: boolean; onToggle: () => void }) {
  const { session, today, open, onToggle } = props
  const { date, timeStart, timeEnd, status, venue, groupName } = session
  // Decides the form of the row: with content the summary sits in a button that toggles it,
  // without content in a plain block, as there is nothing to open.
  const content = contentOf(session)
  // Built once for both forms of the row. A missing time shows as dashes, so a session with only a
  // start of 16:00 reads 16:00~--:--.
  const summary = (
    <>
      <span class="plans-facts">
        {date === today && <Badge>今天</Badge>}
        <b>{sessionDate(date)}</b>
        <span class="m-num">{`${timeStart || '--:--'}~${timeEnd || '--:--'}`}</span>
      </span>
      <Badge tone={TONES[outcomeOfSession(status) ?? 'planned']}>{status || '计划'}</Badge>
      <span class="plans-facts m-muted">
        {venue && <span>{`📍 ${venue}`}</span>}
        {groupName && <span>{groupName}</span>}
      </span>
      {content.length > 0 && <span class="plans-toggle">{open ? '收起 ▴' : '内容 ▾'}</span>}
    </>
  )
  return (
    <li class="plans-session">
      {content.length > 0 ? (
        <button type="button" aria-expanded={open} onClick={onToggle}>
          {summary}
        </button>
      ) : (
        <div>{summary}</div>
      )}
      {open && (
        <dl>
          {content.map(({ label, text }) => (
            <div key={label}>
              <dt class="m-muted">{label}</dt>
              <dd>{text}</dd>
            </div>
          ))}
        </dl>
      )}
    </li>
  )
}
