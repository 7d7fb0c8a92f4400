import { Icon } from '../../../../kit/ui/icon.tsx'
import { Notice } from '../../../../kit/ui/notice.tsx'
import { SectionHead } from '../../../../kit/ui/section-head.tsx'
import type { MHub } from '../../hub/mhub-api.ts'
import { DOW_CN, weekdayOf } from '../../shell/schedule/times.ts'
import { LessonCard } from './lesson/card.tsx'
import { countStates } from './marking/marks.ts'
import { phaseText } from './records/standing.ts'
import type { RollCallSession } from './session.ts'

interface Props {
  session: RollCallSession
  hub: Pick<MHub, 'localDate'>
}

const COUNTS = [
  { state: '到齐', look: '' },
  { state: '缺勤', look: 'bad' },
  { state: '迟到', look: 'warn' },
  { state: '请假', look: 'warn' },
  { state: '见习', look: 'warn' },
] as const

/** Whose roll call it is, of which day, and how it stands. A lesson's card names class and day itself. */
export function Head({ session, hub }: Props) {
  const lesson = session.lesson.shown.value
  return (
    <section class="m-block">
      {lesson.ok ? (
        <LessonCard session={session} lesson={lesson} />
      ) : (
        <SectionHead title={session.place.className || '未选择班级'}>
          <CallDate session={session} hub={hub} />
        </SectionHead>
      )}
      {!lesson.ok && !lesson.absent && <Notice tone="warn">{lesson.reason}</Notice>}
      <Counts session={session} />
    </section>
  )
}

/** The day that the roll call is for; its words open the phone's own calendar. */
function CallDate({ session, hub }: Props) {
  const date = session.date.value
  const [, month, day] = date.split('-').map(Number)
  const words = `${month}月${day}日 ${DOW_CN[weekdayOf(date)]}`
  if (session.locked.value) return <span>{words}</span>
  return (
    <label class="m-date">
      {words}
      <Icon name="expand_more" />
      <input
        type="date"
        aria-label="点名日期"
        value={date}
        max={hub.localDate()}
        onChange={({ currentTarget }) => {
          session.chooseDate(currentTarget.value)
          currentTarget.value = session.date.peek()
        }}
      />
    </label>
  )
}

function Counts({ session }: Pick<Props, 'session'>) {
  const counts = countStates(session.marks.value, session.pupils)
  const phase = phaseText(session.phase.value)
  const spoken = COUNTS.map(({ state }) => `${state} ${counts[state]}`).join('，')
  return (
    <>
      <dl class="m-counts" aria-label={`${phase}，${spoken}`}>
        {COUNTS.filter(({ state }) => state !== '见习' || counts[state] > 0).map(({ state, look }) => (
          <div key={state} class={counts[state] > 0 ? look : ''}>
            <dt>{state}</dt>
            <dd>{counts[state]}</dd>
          </div>
        ))}
      </dl>
      <p class="m-muted">{phase}</p>
    </>
  )
}
