/*
 * Holds the phone's stopwatch in a fold and hands its stops to `times`, which decides whether a
 * time goes into the score box. The fold's open state is the editor's signal, so a button
 * elsewhere can open it. Opening mounts the stopwatch on the host.
 */
import { useEffect, useRef } from 'preact/hooks'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { PE_SW } from '../../../timing/stopwatch/stopwatch.ts'
import type { TeamSession } from '../session.ts'
import { leftRaceNote } from './left-race.tsx'
import { eventLabel } from './values.ts'

const NOTE = '停表后取用成绩，再核对项目和运动员。一次计时只登记一人，计次不登记。'

/** The phone's stopwatch for the shown event. Its host stays the same element, and keeps its 3-D dial. */
export function StopwatchFold({ session }: { session: TeamSession }) {
  const { editor, times } = session
  const host = useRef<HTMLDivElement>(null)
  const open = editor.stopwatchOpen.value
  const key = times.timingKey.value
  const label = eventLabel(session.work.value.event)
  const isLeftOver = times.isLeftOver()
  // Mounts again when the event or the left-over state changes, so that the stopwatch gets the
  // matching key and label.
  useEffect(() => {
    if (!open || !host.current) return
    PE_SW.mount(host.current, {
      label,
      key,
      motion: true,
      confirmSheet: true,
      confirmHint: NOTE,
      beforeStart: times.startRace,
      onStop: (ms, _, race) => times.applyStopwatchTime(ms, race),
      otherTiming: isLeftOver ? 'lost' : 'return',
    })
  }, [open, key, label, times, isLeftOver])
  // Kept apart from mounting: another event chosen while the fold is open doesn't move the page.
  useEffect(() => {
    if (open) host.current?.scrollIntoView({ block: 'center' })
  }, [open])

  // Brings the browser's own folding back into the signal. After a change from code it writes the
  // value that is already there.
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
        <p class="m-muted">{isLeftOver ? leftRaceNote(session) : NOTE}</p>
        <div ref={host} />
        <Button look="small ghost" onPress={times.takeLast}>
          取用最近一次计时
        </Button>
      </div>
    </details>
  )
}
