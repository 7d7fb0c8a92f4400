import { useEffect, useRef } from 'preact/hooks'
import { localDate } from '../../../../../kit/time/local-date.ts'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { PE_SW } from '../../../timing/stopwatch/stopwatch.ts'
import type { TeamSession } from '../session.ts'
import { eventLabel } from './values.ts'

const NOTE = '停表后取用成绩，再核对项目和运动员。'
const LEFT_OVER = '这轮计时是以前留下的，不能登记到这一天。'

/** The phone's stopwatch for the shown event. Its host stays the same element, and keeps its 3-D dial. */
export function StopwatchFold({ session }: { session: TeamSession }) {
  const { editor, times, env, channel } = session
  const host = useRef<HTMLDivElement>(null)
  const open = editor.stopwatchOpen.value
  const key = times.timingKey.value
  const label = eventLabel(session.work.value.event)
  const isLeftOver = times.isLeftOver()
  const canGoThere = !channel.byHalfDay && !session.sheet.value.task
  useEffect(() => {
    if (!open || !host.current) return
    PE_SW.mount(host.current, {
      label,
      key,
      motion: true,
      confirmSheet: true,
      confirmHint: NOTE,
      beforeStart: () => localDate(env.clock),
      onStop: (ms, _, race) => times.applyStopwatchTime(ms, race),
      ...(isLeftOver && { otherTiming: 'lost' }),
    })
  }, [open, key, label, times, env, isLeftOver])
  useEffect(() => {
    if (open) host.current?.scrollIntoView({ block: 'center' })
  }, [open])

  const follow = ({ currentTarget }: { currentTarget: HTMLDetailsElement }) => {
    editor.stopwatchOpen.value = currentTarget.open
  }
  return (
    <details id="stopwatch" class="m-fold team-stopwatch" open={open} onToggle={follow}>
      <summary>
        秒表计时
        <Icon name="expand_more" />
      </summary>
      <div class="m-block">
        <p class="m-muted">
          {isLeftOver ? LEFT_OVER : NOTE}
          {isLeftOver && canGoThere && '要用它的成绩，请先把训练日期改到那天。'}
        </p>
        <div ref={host} />
        <Button look="small ghost" onPress={times.takeLast}>
          取用最近一次计时
        </Button>
      </div>
    </details>
  )
}
