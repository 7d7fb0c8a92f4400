/*
 * Draws the top of the page: the lesson with a link back to its class test, or, where no lesson
 * was resolved, the class with the day of booking. A newly picked day goes to the session, and the
 * date shown is read back from there. The warnings are worked out from the students' hints and
 * from the taps the session holds back.
 */
import { useComputed } from '@preact/signals'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { SectionHead } from '../../../../../kit/ui/layout/section-head.tsx'
import { Notice } from '../../../../../kit/ui/status/notice.tsx'
import { pageLink } from '../../../score-entry/page-link.ts'
import { lessonLabel, withLesson } from '../../../shell/lessons/resolution.ts'
import type { PointsSession } from '../session.ts'

interface Props {
  session: PointsSession
  token: string
  today(): string
}

/** Whose points these are, and of which day. A lesson's card names class and day itself. */
export function Head({ session, token, today }: Props) {
  const { lesson, place } = session.opened
  if (!lesson.ok) {
    return (
      <SectionHead title={place.className || '未选择班级'}>
        <BookingDate session={session} today={today} />
      </SectionHead>
    )
  }
  const query = { c: place.className, cid: place.classId, pcid: place.peClassId, t: token }
  return (
    <details class="m-fold points-lesson">
      <summary>
        {lessonLabel(lesson)}
        <Icon name="expand_more" />
      </summary>
      <p>本节积分只记在当前班级；小组分不计入每位组员。</p>
      <a class="m-btn small ghost" href={withLesson(pageLink('class', query), lesson.context)}>
        返回本节随堂测试
      </a>
    </details>
  )
}

/** The day that new taps are booked under; its words open the phone's own calendar. */
function BookingDate({ session, today }: Omit<Props, 'token'>) {
  const date = session.date.value
  // `Number` drops the leading zeros, so a date ending in `-03-05` gives 3 and 5 and reads 3月5日.
  const [, month, day] = date.split('-').map(Number)
  const words = (
    <time class={date === today() ? 'points-day' : 'points-day other'} dateTime={date}>
      {date !== today() && '登记日期 '}
      {month}月{day}日
    </time>
  )
  // Without students there is nothing to book, so the day is shown as plain words with no input.
  if (session.opened.students.length === 0) return words
  return (
    <label class="m-date">
      {words}
      改日期
      <input
        type="date"
        aria-label="积分登记日期"
        value={date}
        onChange={({ currentTarget }) => {
          // The session has the last word on the date. If it keeps the old one, its signal does
          // not change and nothing is drawn again, so the input is set back by hand; otherwise it
          // would go on showing a day that is not in use.
          session.chooseDate(currentTarget.value)
          currentTarget.value = session.date.peek()
        }}
      />
    </label>
  )
}

/** Who cannot get points, and which taps wait for a student or a group that has changed. */
export function Notices({ session: { roster, standing, opened } }: Pick<Props, 'session'>) {
  const pupils = roster.pupils.value
  const awaitsGroup = useComputed(() => standing.held.value.some((op) => op.scope)).value
  // A held tap whose student has a hint does not count here, since the notice about hints covers
  // that student. With one held tap for a hinted student and one for a student who has left the
  // roster, only the second raises this warning.
  const awaitsStudent = useComputed(() =>
    standing.held.value.some(
      (op) => !op.scope && !roster.pupils.value.some(({ uid, hint }) => hint && uid === op.student_uid),
    ),
  ).value
  // The computed values above are hooks and must run in the same order at every drawing, so this
  // return has to stay below them.
  if (opened.problem) return null
  return (
    <>
      {pupils.some(({ hint }) => hint) && (
        <Notice tone="warn">
          同名或学生标识待核对：请到电脑端「学生名册」核对标识、补齐唯一学号或对应照片，刷新本页后再给这些学生记分；其他学生可继续登记。
        </Notice>
      )}
      {awaitsStudent && <Notice tone="warn">检测到旧名单积分草稿，名单已变化，已保留但未套用</Notice>}
      {awaitsGroup && <Notice tone="warn">小组已变化，原积分草稿已保留但未套用</Notice>}
    </>
  )
}
