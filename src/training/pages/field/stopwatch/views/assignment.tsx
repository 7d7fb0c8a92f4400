/*
 * Offers the runners' names for the first lap without an athlete; a tap binds that lap through
 * `watch.assignLap`, and the next drawing moves on to the following unbound one.
 */
import { SectionHead } from '../../../../../kit/ui/layout/section-head.tsx'
import { hasLap } from '../round.ts'
import type { Watch } from '../session.ts'
import { formatLap } from '../words.ts'
import { RunnerButton, runnerNote } from './runner-button.tsx'

/** Names tapped in the order of finishing take the laps in the order of capture. */
export function Assignment({ watch }: { watch: Watch }) {
  const round = watch.round.value
  if (round.mode !== 'arrival' || round.laps.length === 0) return null
  // With laps 1 and 2 bound, `at` is 2 and the heading shows 3. When all are bound it is -1,
  // `next` is undefined and the closing words appear instead.
  const at = round.laps.findIndex((lap) => !lap.athleteId)
  const next = round.laps[at]
  // Offline there is no waiting for `ready`; the names at hand are used.
  const namesKnown = watch.offline || watch.roster.ready.value
  const frozen = !watch.canWrite.value || watch.busy.value

  return (
    <section class="m-block stopwatch-assignment">
      <SectionHead title={next ? `第 ${at + 1} 条待绑定 · ${formatLap(next)}` : '本组计次已全部绑定'} />
      <p class="m-muted">
        {next
          ? '点实际冲线学生，只绑定本机计次；也可在下方任选一条时间自由绑定。停表核对后保存本组。'
          : '已提交成绩请到学员成绩中核对或更正。'}
        {!namesKnown && '计次已保留，名单读好后再点姓名。'}
      </p>
      {next && namesKnown && (
        <div class="stopwatch-runners">
          {watch.roster.runners.value.map((runner) => (
            <RunnerButton
              key={runner.id}
              name={runner.name}
              note={runnerNote(runner)}
              disabled={frozen || hasLap(round, runner.id)}
              onPress={() => watch.assignLap(next.id, runner.id)}
            />
          ))}
        </div>
      )}
    </section>
  )
}
