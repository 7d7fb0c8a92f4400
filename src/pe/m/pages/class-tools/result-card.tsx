/*
 * Shows the last result with its status, and offers to send it to the computer unless it is a
 * movement task. Before the first result only the status is there. The view for each kind of
 * result is chosen by a switch over its kind.
 */
import { useLayoutEffect, useRef } from 'preact/hooks'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import { type ClassToolsResult, labelOf } from './message.ts'
import type { ToolProps } from './tools/tool-view.ts'

/** The last result and how it stands. The button that makes one is at the foot, so the card comes into view. */
export function ResultCard({ session: { state, sending } }: ToolProps) {
  const result = state.result.value
  const { tone, text } = state.status.value
  const runs = state.runs.value
  const card = useRef<HTMLElement>(null)
  // Starts at the present count, so mounting the card, as on a change of tool, does not scroll.
  const seen = useRef(runs)
  useLayoutEffect(() => {
    // Goes by the count of runs and not by the result, so a change of status or busy state leaves
    // the page where it is. "Nearest" scrolls as little as needed, and not at all when the card is
    // in full view.
    if (runs !== seen.current) card.current?.scrollIntoView({ block: 'nearest' })
    seen.current = runs
  }, [runs])

  return (
    <section class="m-block tools-result" ref={card} aria-label="本次结果">
      {result && (
        <>
          <div class="m-head">
            <h2>本次结果</h2>
            {result.kind !== 'task' && (
              <Button look="small ghost" icon="computer" busy={sending.busy.value} onPress={sending.send}>
                发送到电脑展示
              </Button>
            )}
          </div>
          <Notice tone={tone}>{text}</Notice>
          <Shown result={result} picked={state.picked.value.length} />
        </>
      )}
      {!result && <Notice tone={tone}>{text}</Notice>}
    </section>
  )
}

function Shown({ result, picked }: { result: ClassToolsResult; picked: number }) {
  switch (result.kind) {
    case 'group':
      // Groups and members are keyed by position, since two members may have the same label. Each
      // member has a span of its own with the separator inside it, except the last: three members
      // give two separators.
      return (
        <ol class="m-lanes">
          {result.groups.map((members, at) => (
            <li key={at}>
              <b class="m-num">{at + 1}</b>
              <span class="m-grow tools-members">
                {members.map(labelOf).map((label, place) => (
                  <span key={place}>{place < members.length - 1 ? `${label}、` : label}</span>
                ))}
              </span>
            </li>
          ))}
        </ol>
      )
    case 'pick':
      // The count comes from the state of the round, not from the result.
      return <One text={labelOf(result.picked)} note={`本轮已抽 ${picked} 人，重置后可重新抽。`} />
    case 'draw':
      return <One text={result.activity} note="运动抽签仅用于课堂活动，不写入体育成绩。" />
    case 'task': {
      const { task, categoryName, recycled } = result
      const note = `${categoryName} · 建议约 ${task.seconds} 秒。运动小任务仅在手机显示，不上传、不记成绩。`
      return <One text={task.text} note={recycled ? `${note}本类小任务已轮完一遍，重新开始。` : note} />
    }
  }
}

const One = ({ text, note }: { text: string; note: string }) => (
  <p class="m-card m-now tools-one" aria-live="polite">
    <b>{text}</b>
    <small>{note}</small>
  </p>
)
