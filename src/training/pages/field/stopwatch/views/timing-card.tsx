/*
 * Lays out the controls of a round: the pad, in direct mode a button for each runner, and the
 * actions that undo, end or complete it. It keeps no state of its own: it reads the watch's
 * signals while rendering and hands presses back to the watch.
 */
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { useTraining } from '../../../../use-training.ts'
import { hasBegun, hasLap } from '../round.ts'
import type { Watch } from '../session.ts'
import { useVolumeKeys } from '../use-volume-keys.ts'
import { keyGuide } from '../words.ts'
import { Pad } from './pad.tsx'
import { RunnerButton } from './runner-button.tsx'

export function TimingCard({ watch, visible }: { watch: Watch; visible: boolean }) {
  const { clock } = useTraining().env
  const armed = useVolumeKeys(watch, visible)
  const round = watch.round.value
  const { running, time, mode } = round
  const busy = watch.busy.value
  const canWrite = watch.canWrite.value

  // A runner's button is dead before the first start (stopped at 0), while nothing can be written,
  // and once that runner has a lap. A round stopped at 12,340 ms therefore still takes a runner
  // who was missed. The catch-up button of arrival mode takes the clock's present instant, not
  // that of a touch.
  return (
    <section class="m-block">
      <Pad watch={watch} ticking={visible} keys={keyGuide(round, armed, watch.isDone.value)} />
      {mode === 'direct' && round.rosterIds.length > 0 && (
        <div class="stopwatch-runners">
          {watch.roster.runners.value.map(({ id, name, className }) => (
            <RunnerButton
              key={id}
              name={name}
              note={className || id.slice(-6)}
              disabled={(!running && time === 0) || !canWrite || hasLap(round, id)}
              onPress={(at) => watch.takeLap(at, id)}
            />
          ))}
        </div>
      )}
      {hasBegun(round) && (
        <div class="stopwatch-actions">
          <Button look="small ghost" disabled={busy} onPress={watch.undoLap}>
            撤销最近一次计次
          </Button>
          {!watch.offline && (
            <Button look="small ghost" disabled={busy || running} onPress={watch.endRound}>
              开始下一轮
            </Button>
          )}
          {mode === 'arrival' && !running && time > 0 && (
            <Button look="small ghost" disabled={!canWrite} onPress={() => watch.takeLap(clock.now())}>
              补记当前用时
            </Button>
          )}
        </div>
      )}
    </section>
  )
}
