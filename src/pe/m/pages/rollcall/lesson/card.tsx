import { Button } from '../../../../../kit/ui/button.tsx'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { Notice } from '../../../../../kit/ui/notice.tsx'
import { lessonLabel } from '../../../shell/lessons/resolution.ts'
import { makeupOf } from '../marking/marks.ts'
import { lessonText } from '../records/standing.ts'
import type { RollCallSession } from '../session.ts'

const PAGES = [
  { page: 'class', label: '去随堂测试' },
  { page: 'class-tools', label: '去课堂助手' },
  { page: 'points', label: '去课堂积分' },
] as const

/** The lesson that the page was opened for: how its roll call stands, and where the lesson goes on. */
export function LessonCard({ session }: { session: RollCallSession }) {
  const lesson = session.lesson.shown.value
  if (!lesson.ok) return lesson.absent ? null : <Notice tone="warn">{lesson.reason}</Notice>

  const marks = session.marks.value
  const phase = session.phase.value
  const makeup = makeupOf(marks, session.pupils).map(({ pupil, kind }) => `${pupil.name}（${kind}）`)
  // While the class is called its list comes first; what comes next is of use afterwards.
  return (
    <details class="m-fold" open={phase !== 'marking'}>
      <summary>
        {lessonLabel(lesson)}
        <Icon name="expand_more" />
      </summary>
      <p>
        {lessonText(phase, session.confirmed.value?.allPresent)}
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
