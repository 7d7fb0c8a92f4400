/*
 * Draws today's lessons and keeps them in step with the clock. The clock's date and minute go
 * through lessonDay to become rows; taps on a row go to the desk, whose open sheet or prompt is
 * drawn at the end of the section. The desk also follows the lessons for as long as the section is
 * mounted. Reading its two signals during rendering is what makes the section draw again when they
 * change.
 */
import { useEffect, useMemo } from 'preact/hooks'
import { TextButton } from '../../../../../kit/ui/controls/button.tsx'
import { SectionHead } from '../../../../../kit/ui/layout/section-head.tsx'
import type { HomePiece } from '../context.ts'
import { unitPlans } from './class.ts'
import { useDayClock } from './day-clock.ts'
import { createLessonDesk } from './desk.tsx'
import { type ExceptionRow, type LessonRow, lessonDay } from './rows.ts'
import './today.css'

/**
 * Past and later lessons have no tag.
 */
const TAGS: Partial<Record<LessonRow['state'], string>> = { current: '正在上课', next: '即将上课' }

/** The section 今天要上的课 (`#home-schedule`), with its heading. */
export const TodayLessons: HomePiece = ({ home }) => {
  const { config } = home
  const { date, clock } = useDayClock(home)
  // Between changes of config, date or minute the rows keep their lesson objects. The busy mark
  // relies on that, as it compares the lesson being asked about by identity.
  const { lessons, exceptions } = useMemo(() => lessonDay(config, date, clock), [config, date, clock])
  const hasPlans = useMemo(() => unitPlans(home).length > 0, [home])
  // One desk for each home: a new desk on each render would lose the open sheet and start the
  // following over.
  const desk = useMemo(() => createLessonDesk(home), [home])
  // The function that follow returns serves as the effect's cleanup, so leaving the page or
  // changing the desk ends the timer or the listening.
  useEffect(desk.follow, [desk])
  // Tells an empty timetable from a day without lessons; the two get different messages.
  const planned = Array.isArray(config['schedule']) && config['schedule'].length > 0
  return (
    <section class="m-block">
      <SectionHead title="今天要上的课">
        {hasPlans && <TextButton onPress={desk.showPlans}>课纲通教案</TextButton>}
        <TextButton onPress={desk.showWeek}>整周课表 ›</TextButton>
      </SectionHead>
      <div class="m-lanes" id="home-schedule">
        {!planned && (
          <p>
            {config.__local
              ? '暂未读取电脑课表。连接电脑后刷新即可；手机课堂功能仍可使用。'
              : '电脑端还没有课表——在主工作台「课表」或班级体育课里录入后，这里约 1 分钟自动出现。'}
          </p>
        )}
        {planned && lessons.length + exceptions.length === 0 && <p>今天没有课。</p>}
        {lessons.map((row) => (
          <Lesson
            key={String(row.lesson.id)}
            row={row}
            asking={desk.asking.value === row.lesson}
            onLook={() => desk.look(row.lesson)}
            onEnter={() => desk.enter(row.lesson)}
          />
        ))}
        {exceptions.map((row) => (
          <Exception key={`off ${row.id}`} {...row} />
        ))}
      </div>
      {desk.layer.value}
    </section>
  )
}

interface LessonProps {
  row: LessonRow
  /** The computer is being asked about it. */
  asking: boolean
  onLook: () => void
  onEnter: () => void
}

function Lesson({ row, asking, onLook, onEnter }: LessonProps) {
  const { state, start, end, title, place, teaching, enter } = row
  // Entering is offered in any state, with the large button only for the current lesson. The desk
  // checks the timetable after the tap.
  const isNow = state === 'current'
  const tag = TAGS[state]
  // Other states serve as class names themselves, so the stylesheet depends on their spelling.
  return (
    <div class={`m-lesson ${isNow ? 'm-now' : state}`}>
      <button type="button" class="m-lesson-info" onClick={onLook}>
        <span class="m-num">{start}</span>
        <b>{title}</b>
        <small class="m-num">{end && `— ${end}`}</small>
        <small>
          {place}
          {place && tag && ' · '}
          {tag && <b>{tag}</b>}
        </small>
        {teaching && <small>{teaching}</small>}
      </button>
      {isNow ? (
        <button type="button" class="m-btn" aria-label={enter} aria-busy={asking} onClick={onEnter}>
          进入本节课堂 ›
        </button>
      ) : (
        <button type="button" class="m-lesson-go" aria-label={enter} aria-busy={asking} onClick={onEnter}>
          {asking ? '…' : '›'}
        </button>
      )}
    </div>
  )
}

/**
 * Has no buttons, since a lesson that was cancelled or moved away cannot be entered from this day.
 */
const Exception = ({ start, title, note, state }: ExceptionRow) => (
  <div class="m-lesson past" role="status">
    <div class="m-lesson-info">
      <span class="m-num">{start}</span>
      <b>{title}</b>
      <small>{note}</small>
    </div>
    <small class="m-lesson-off">{state}</small>
  </div>
)
