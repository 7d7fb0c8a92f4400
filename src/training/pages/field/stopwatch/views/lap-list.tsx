/*
 * Lists the round's laps with their times, names and save states, and offers to bind, unbind or
 * save them. `LapList` works out once whether changes are frozen and hands that to the rows. The
 * rows call `watch` directly or open the athlete sheet by putting their lap's id into
 * `watch.sheet`. A sent lap can no longer be bound or unbound from here.
 */
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { SectionHead } from '../../../../../kit/ui/layout/section-head.tsx'
import type { StopwatchLap } from '../../../../records/stopwatch-round.ts'
import { countLaps, isSent } from '../round.ts'
import type { Watch } from '../session.ts'
import { bindLabel, formatLap, lapState } from '../words.ts'

export function LapList({ watch }: { watch: Watch }) {
  const round = watch.round.value
  if (round.laps.length === 0) return null
  const { bound, untested, unbound } = countLaps(round)
  const frozen = watch.busy.value || !watch.canWrite.value
  // Saving needs more than editing does: the roster must be read, the clock stopped and no clock
  // fault present.
  const maySave = !frozen && watch.roster.ready.value && !round.running && !watch.clockFault.value

  return (
    <section class="m-block">
      <SectionHead title={`本次计次（${round.laps.length}次）`} />
      <ol class="m-lanes stopwatch-laps">
        {round.laps.map((lap, at) => (
          <LapRow key={lap.id} watch={watch} lap={lap} position={at + 1} frozen={frozen} />
        ))}
      </ol>
      {!watch.offline && (
        <Button disabled={!maySave} busy={watch.busy.value} onPress={watch.saveGroup}>
          保存本组
        </Button>
      )}
      <p class="m-muted">{`已绑定${bound}人 · 未测${untested}人 · 未绑定计次${unbound}条`}</p>
    </section>
  )
}

interface LapRowProps {
  watch: Watch
  lap: StopwatchLap
  position: number
  frozen: boolean
}

function LapRow({ watch, lap, position, frozen }: LapRowProps) {
  const runner = watch.roster.runners.value.find(({ id }) => id === lap.athleteId)
  // A lap can be bound to someone whom the roster does not currently hold. It then says that the
  // data is unavailable, so that it does not look unbound.
  const name = runner?.name ?? (lap.athleteId ? '原队员资料暂不可用' : '未选队员')
  // Both states mark the row, since neither shows that the result was saved.
  const inDoubt = lap.saveState === 'unknown' || lap.saveState === 'failed'
  const namesKnown = watch.offline || watch.roster.ready.value
  return (
    <li class={inDoubt ? 'in-doubt' : undefined}>
      <span class="m-grow">
        {`第 ${position} 次 · `}
        <span class="m-num">{formatLap(lap)}</span>
        <small>{`${name} · ${lapState(lap)}`}</small>
      </span>
      {lap.athleteId && !isSent(lap) && (
        <button type="button" class="m-link" disabled={frozen} onClick={() => watch.unbindLap(lap.id)}>
          撤回绑定
        </button>
      )}
      <Button
        look="small ghost"
        disabled={frozen || isSent(lap) || !namesKnown}
        onPress={() => (watch.sheet.value = { lapId: lap.id })}
      >
        {bindLabel(lap, watch.offline)}
      </Button>
    </li>
  )
}
