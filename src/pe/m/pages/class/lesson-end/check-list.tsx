/*
 * Sums up what is still open before a lesson ends: laps left over, unclear identities and the
 * students that checkLesson groups under a title. It reads test, item and standings from the
 * session's signals, so the list follows new scores while it is shown. Tapping a name hands the
 * uid to goTo, and the links below leave through the session's exits.
 */
import '../../../../../kit/ui/controls/chip.css'
import { Notice } from '../../../../../kit/ui/status/notice.tsx'
import { lessonLabel } from '../../../shell/lessons/resolution.ts'
import type { ClassTestSession } from '../session.ts'
import { pupilLabel } from '../test/class-test.ts'
import { checkLesson } from './check.ts'

/**
 * The const assertion keeps each page a literal, as exits.toLesson takes only these three names
 * and not any string.
 */
const PAGES = [
  { page: 'rollcall', label: '本节点名' },
  { page: 'points', label: '课堂积分' },
  { page: 'class-tools', label: '课堂工具' },
] as const

interface Props {
  session: ClassTestSession
  /** Makes it this student's turn. */
  goTo(uid: string): Promise<void>
}

/** What is left to do before the lesson ends. */
export function LessonCheckList({ session, goTo }: Props) {
  const { pupils, lesson, place, exits } = session
  const test = session.test.value
  const { name, preset } = session.item.value
  // Returns before the check is made, so no name can be tapped on a roster that may no longer
  // apply.
  if (session.blocked.value) {
    return <Notice tone="warn">班级、课次或连接有变化，请重新打开本节课核对。</Notice>
  }
  // Null while no confirmed roll call is at hand; in a known lesson this brings up the hint below.
  const attendance = exits.attendance()
  const { groups, unclear } = checkLesson({
    pupils,
    standings: session.standings.value,
    // Uses the test read above, so drafts and the lap count come from the same state.
    unsaved: (uid) => session.entry.unsavedOf(test, uid),
    attendance,
  })
  return (
    <div class="m-block class-check">
      <p>
        <b>{lesson.ok ? lessonLabel(lesson) : `${place.className} · ${test.date}`}</b>
        <br />
        {name} · {preset.unit} · 本次名单 {pupils.length} 人
      </p>
      {test.laps.length > 0 && <p>本组计时还有 {test.laps.length} 条，请先核对冲线顺序。</p>}
      {unclear > 0 && <p>{unclear} 人身份待核对，请先检查名册。</p>}
      {groups.length > 0 && <p class="m-muted">点姓名继续登记。未测不计零分。</p>}
      {groups.map(({ title, students }) => (
        <section key={title} aria-label={title}>
          <h3>
            {title} {students.length} 人
          </h3>
          <div class="class-names">
            {students.map(({ pupil, away }) => (
              <button key={pupil.uid} type="button" class="m-chip" onClick={() => void goTo(pupil.uid)}>
                {pupilLabel(pupil)}
                {away && ` · ${away}`}
              </button>
            ))}
          </div>
        </section>
      ))}
      {lesson.ok && (
        <>
          {!attendance && <p class="m-muted">本机尚未核实本节点名，待录名单包含未测学生。</p>}
          <p class="m-row">
            {PAGES.map(({ page, label }) => (
              <button key={page} type="button" class="m-link" onClick={() => exits.toLesson(page)}>
                {label}
              </button>
            ))}
          </p>
        </>
      )}
    </div>
  )
}
