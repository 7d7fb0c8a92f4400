/*
 * Draws the timed form of an item: the stopwatch with its lane buttons, and below it the results,
 * the class roster and the actions on the results. Laps and stops go from the stopwatch to the
 * round, while taps in the roster go through the adapter of the finishing order. If another page's
 * timing holds the stopwatch, a notice takes its place and the results stay on the page.
 */
import './timed.css'
import type { ReadonlySignal } from '@preact/signals'
import { useRef } from 'preact/hooks'
import { Notice } from '../../../../../kit/ui/status/notice.tsx'
import { RunCard } from '../../../score-page/run/card.tsx'
import { RunRoster } from '../../../score-page/run/roster.tsx'
import { FITNESS_HINTS } from '../../../timing/device/volume-keys.ts'
import type { RunRosterHandle } from '../../../timing/run-roster/panel.tsx'
import { ResultActions, ResultList } from '../assign/result-list.tsx'
import type { ItemProps } from '../item-test.ts'
import { shortName } from '../opening/projects.ts'
import { LaneButtons } from './lane-views.tsx'
import { LANES } from './lanes.ts'
import { fitnessContextFor, returnAddress, timingKey } from './own-timing.ts'

interface Props extends ItemProps {
  /** A timing that is not this page's has taken the stopwatch. */
  foreign: ReadonlySignal<unknown>
}

/** The stopwatch with its lanes, the times of the round, and the class to tap in the order of finishing. */
export function TimedCard({ item, foreign }: Props) {
  const { desk, sheet, groups, lanes, round, finishOrder } = item
  const { env, hub, life, test } = desk
  const { project, batch } = sheet
  // Lets the result list clear the roster's history after a rearrangement. It is undefined until
  // the roster has filled it, hence the optional call.
  const roster = useRef<RunRosterHandle>(undefined)
  // Below zero means the whole class. Otherwise it counts from zero, so index 0 is shown as group
  // 1.
  const { groupIndex } = groups.plan.value
  const results = (
    <>
      <ResultList item={item} onRearranged={() => roster.current?.clearHistory()} />
      <RunRoster adapter={finishOrder.adapter} handle={roster} />
      <ResultActions item={item} />
    </>
  )
  // Read as a signal value, so the stopwatch comes back by itself once the other timing is gone.
  if (foreign.value) {
    return (
      <>
        <Notice tone="warn">先返回原测试页处理正在运行的计时；当前页面不会读取或登记它。</Notice>
        {results}
      </>
    )
  }
  return (
    <div class={LANES.some(lanes.runner) ? 'fitness-with-lanes' : undefined}>
      <RunCard
        id="sw"
        stopwatch={{
          key: timingKey(project.k),
          label: project.name,
          displayLabel: shortName(project),
          context: groupIndex < 0 ? '全班' : `第 ${groupIndex + 1} 组`,
          origin: returnAddress(env.page.address(), project.k, batch.id, hub.navigationToken()),
          businessContext: fitnessContextFor(test, batch.id, project.k),
          motion: true,
          simpleRing: true,
          beforeStart: round.begin,
          pending: sheet.rows,
          stopHint: round.stopHint,
          // The round takes the lap first and its round id second, the reverse of the order in
          // which the stopwatch reports them.
          onLap: (_, { roundId }, lap) => round.lap(lap, roundId),
          onStop: (_, __, result) => round.stop(result),
        }}
        keys={{ hints: FITNESS_HINTS, ready: () => life.holds() && !test.identityText, onNotice: desk.flash }}
      >
        <LaneButtons item={item} />
        {results}
      </RunCard>
    </div>
  )
}
