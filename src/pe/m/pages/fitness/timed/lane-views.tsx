/*
 * Draws the lanes of a timed test in two ways: as buttons that take a runner's time, and as eight
 * selects that bind students to lanes. Both work on the same lanes object, so a binding made in a
 * select puts that student's name on the lane's button. A tap goes from pointer event to instant,
 * past lanes.mayCapture and on to the stopwatch. What is thrown on the way is shown through
 * desk.refuse.
 */
import { useComputed } from '@preact/signals'
import { useEffect, useMemo, useRef } from 'preact/hooks'
import { errorText } from '../../../../../kit/text/error-text.ts'
import { PE_SW } from '../../../timing/stopwatch/stopwatch.ts'
import { createTapReader, type Instant } from '../../../timing/tap-instant.ts'
import type { ItemProps } from '../item-test.ts'
import { Choice } from '../screen/choice.tsx'
import { LANES, type Obstacle } from './lanes.ts'

const SUFFIXES: Readonly<Record<Obstacle, string>> = {
  identity: '（名册待核对）',
  item: '（本项目不适用）',
  round: '（不在本轮）',
  done: '（本项目已录入）',
}

/**
 * One button for each runner. One who is in leaves a gap: the others stay where the finger expects them. So does the
 * last one until the timing is over, or the click of that tap would land on the times that come up.
 */
export function LaneButtons({ item: { desk, lanes } }: ItemProps) {
  const area = useRef<HTMLDivElement>(null)
  const keepsRoom = useRef(false)
  const taps = useMemo(() => createTapReader(desk.env.clock), [desk])
  const timed = useComputed(() => desk.timing.value !== undefined).value
  const running = useComputed(() => desk.timing.value?.running === true).value
  useEffect(() => {
    // Runs when the clock starts or goes on, not with each runner who comes in, so the page does
    // not move under the finger in the middle of a finish.
    if (running && LANES.some(lanes.waiting)) area.current?.scrollIntoView({ block: 'nearest' })
  }, [running, lanes])
  const isWaiting = LANES.some(lanes.waiting)
  // Last runner in: nobody waits, but the ref is still true and the timing open, so the gaps stay.
  // Once the timing is gone, timed is false and the ref falls back to false.
  keepsRoom.current = timed && (isWaiting || keepsRoom.current)
  if (!isWaiting && !keepsRoom.current) return null

  // Without an instant nothing happens and nothing is said. With one, mayCapture has the last
  // word, as the lane may have changed since the buttons were drawn.
  function capture(lane: number, at: Instant | undefined): void {
    try {
      if (at && lanes.mayCapture(lane)) PE_SW.captureLane(lane, at)
    } catch (error) {
      desk.refuse(errorText(error))
    }
  }
  return (
    <div class={running ? 'fitness-lanes on' : 'fitness-lanes'} id="lane-capture" ref={area}>
      {LANES.filter(lanes.runner).map((lane) => (
        <button
          key={lane}
          type="button"
          data-lane={lane}
          disabled={!lanes.waiting(lane)}
          onPointerDown={(event) => {
            if (running && event.button === 0 && lanes.waiting(lane)) capture(lane, taps.touched(event))
          }}
          onPointerUp={(event) => running && taps.lifted(event)}
          onClick={(event) => capture(lane, taps.clicked(event))}
        >
          <b>{lane}道</b>
          <small>{lanes.runner(lane)?.name}</small>
        </button>
      ))}
    </div>
  )
}

export function LaneSetup({ item: { desk, lanes } }: ItemProps) {
  const frozen = lanes.frozen.value
  // Eight lists of the whole class would be drawn anew with each runner who comes in.
  const offered = frozen ? LANES.flatMap((lane) => lanes.runner(lane) ?? []) : desk.test.pupils
  // Built once and shared by all eight selects. A student with an obstacle stays listed but
  // disabled, so a lane already bound to him still shows his name.
  const options = offered.map((pupil) => {
    const why = lanes.obstacle(pupil)
    return { value: pupil.key, label: pupil.label + (why ? SUFFIXES[why] : ''), disabled: why !== undefined }
  })
  return (
    <section class="m-block" id="lane-panel">
      <h2>分道（可选，1—8 道）</h2>
      <p class="m-muted">先把学生绑定到真实跑道。开表后道表冻结，冲线时点对应跑道。</p>
      <div class="fitness-lane-setup" id="lane-setup">
        {LANES.map((lane) => (
          <div key={lane} class="m-row">
            <b>{lane}道</b>
            <Choice
              label={`第${lane}道学生`}
              value={lanes.runner(lane)?.key ?? ''}
              options={[{ value: '', label: '不使用' }, ...options]}
              disabled={frozen}
              onChoose={(key) => lanes.bind(lane, key)}
            />
          </div>
        ))}
      </div>
    </section>
  )
}
