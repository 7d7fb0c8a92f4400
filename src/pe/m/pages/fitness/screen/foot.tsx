import { useEffect, useState } from 'preact/hooks'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Notice } from '../../../../../kit/ui/status/notice.tsx'
import type { ItemProps, ItemTest } from '../item-test.ts'
import { type Feedback, feedbackOf, progressText } from '../overview/feedback.ts'
import type { FitnessSession } from '../session.ts'
import { sendableRows } from '../work/commit-rules.ts'
import { stuckText } from '../work/sending.ts'

const SAVED_SHOWN_MS = 2500

/** How far the item is, and the button for what has not left the draft. */
export function Foot({ session, item }: ItemProps & { session: FitnessSession }) {
  const { desk, sheet, entry, commits } = item
  const feedback = useFeedback(item)
  const held = entry.held.value
  const rows = sheet.rows.value
  const stuck = session.stuck.value
  const sendable = sendableRows(sheet.batch, rows)
  // Once nothing else is left, the button tells why the others stay.
  const pending = new Set((sendable.length > 0 ? sendable : rows).flatMap(({ ids }) => ids)).size
  const isRun = desk.timingMode.value && sheet.project.timing
  const text = stuck ? stuckText(stuck) : (rows.length === 0 && feedback?.short) || progressText(item)
  return (
    <>
      <span class={stuck ? 'm-grow fitness-stuck' : 'm-grow m-muted'} id="ftx" role="status">
        {held && !stuck ? <Held value={held} /> : text}
      </span>
      {pending > 0 && (
        <Button
          id="sub"
          look="small"
          disabled={sheet.doubt !== undefined || desk.life.ended.value !== ''}
          onPress={() => void commits.submit()}
        >
          {isRun ? `提交 ${pending} 人到电脑 ›` : '重试保存已归属成绩 ›'}
        </Button>
      )}
      {pending === 0 && stuck && (
        <Button look="small" onPress={session.retry}>
          重试
        </Button>
      )}
    </>
  )
}

/** In the foot, because the keys fill the screen when a time is taken. */
const Held = ({ value }: { value: string }) => (
  <span class="fitness-held" id="score">
    <b>{value}</b>
    <small>已记下，请逐条选择学生</small>
  </span>
)

/** Follows the latest submission until the computer has saved it. */
export function LatestSubmission({ item }: ItemProps) {
  const feedback = useFeedback(item)
  return feedback ? <Notice tone={feedback.tone}>{feedback.text}</Notice> : null
}

function useFeedback(item: ItemTest): Feedback | undefined {
  const { after } = item.desk.env.clock
  const feedback = feedbackOf(item.desk, item)
  const saved = feedback?.tone === 'ok' ? item.commits.latest.value : undefined
  const [retired, retire] = useState<typeof saved>()
  useEffect(() => saved && after(SAVED_SHOWN_MS, () => retire(saved)), [saved, after])
  return saved && saved === retired ? undefined : feedback
}
