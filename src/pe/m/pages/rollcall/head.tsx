/*
 * Draws the top of the roll call page: who is called, for which day, and how the marks add up.
 * `lesson.ok` chooses between the lesson's card and the class name with a date field; a lesson
 * that is neither ok nor absent adds its reason as a warning below the date. The tallies follow in
 * both cases, and all of it is read from the session, whose signals bring the head up to date.
 */
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import type { MHub } from '../../hub/mhub-api.ts'
import { DateField } from '../../recording/date-field.tsx'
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

/**
 * `latest` gets the function and not its result, so the limit is not fixed to the day on which
 * this was rendered.
 */
const CallDate = ({ session, hub }: Props) => (
  <DateField
    label="点名日期"
    date={session.date.value}
    latest={hub.localDate}
    locked={session.locked.value}
    onChoose={session.chooseDate}
  />
)

/**
 * The visible boxes leave out 见习 while it is 0, but the spoken label names all five states. With
 * 38 到齐, 2 缺勤 and nothing else there are four boxes, only 缺勤 is coloured, and the label still ends
 * in 见习 0.
 */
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
