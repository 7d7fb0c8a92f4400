import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { type LessonResolution, lessonLabel } from '../../../shell/lessons/resolution.ts'
import { makeupOf } from '../marking/marks.ts'
import { lessonText } from '../records/standing.ts'
import type { RollCallSession } from '../session.ts'

const PAGES = [
  { page: 'class', label: '去随堂测试' },
  { page: 'class-tools', label: '去课堂助手' },
  { page: 'points', label: '去课堂积分' },
] as const

interface Props {
  session: RollCallSession
  lesson: LessonResolution
}

/** The lesson that the page was opened for: how its roll call stands, and where the lesson goes on. */
export function LessonCard({ session, lesson }: Props) {
  const marks = session.marks.value
  const phase = session.phase.value
  const makeup = makeupOf(marks, session.pupils).map(({ pupil, kind }) => `${pupil.name}（${kind}）`)
  // While the class is called its list comes first; what comes next is of use afterwards.
  return (
    <details class="m-fold rollcall-lesson" open={phase !== 'marking'}>
      <summary>
        {lessonLabel(lesson)}
        <Icon name="expand_more" />
      </summary>
      <p>
        {lessonText(phase, session.noted.value?.allPresent)}
        {makeup.length > 0 && ` 请核对补测：${makeup.join('、')}。未测不记零分。`}
      </p>
      <div class="rollcall-next">
        {PAGES.map(({ page, label }) => (
          <Button
            key={page}
            look="small ghost"
            disabled={session.lesson.leavingFor.value === page}
            onPress={() => void session.lesson.goOn(page)}
          >
            {label}
          </Button>
        ))}
      </div>
    </details>
  )
}
