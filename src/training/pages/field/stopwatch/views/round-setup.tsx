/*
 * Shows what the round is set up for: distance, group, way of timing and roster. `Distance`
 * appears once there is a lap, while `Preparation` is offered online before the round has begun.
 * Both pass choices to `watch` and redraw from its round. The event can stay open to change after
 * the start, until `eventLocked` or lost write access fixes it.
 */
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Chip, ChipRail } from '../../../../../kit/ui/controls/chip.tsx'
import { SectionHead } from '../../../../../kit/ui/layout/section-head.tsx'
import { predictEvent } from '../../../../catalogue/scores.ts'
import { eventLabel, findSubEvent, RUNNING_DISTANCES } from '../../../../catalogue/sub-events.ts'
import type { StopwatchRound } from '../../../../records/stopwatch-round.ts'
import { useTrainingStore } from '../../../../use-training.ts'
import { Switch } from '../../../../widgets/switch.tsx'
import { hasBegun } from '../round.ts'
import type { Watch } from '../session.ts'
import { distanceLabel } from '../words.ts'

/**
 * The keys are the values of the round's `mode`: 'arrival' takes laps first and names later,
 * 'direct' times by tapping a runner.
 */
const MODES = [
  { key: 'arrival', label: '先计次再选人' },
  { key: 'direct', label: '点队员计时' },
] as const

const isEventFixed = (watch: Watch) => watch.eventLocked.value || !watch.canWrite.value

export function Distance({ watch }: { watch: Watch }) {
  const { event, laps } = watch.round.value
  // The first lap's time feeds the suggestion when no event is chosen: 12340 ms goes in as 12.34
  // seconds. It is shown as words only and does not select a chip, so the coach has to choose.
  const [first] = laps
  if (!first) return null
  return (
    <section class="m-block">
      <SectionHead title={`本轮距离 · ${distanceLabel(event)}`} />
      <div class="stopwatch-choices">
        {RUNNING_DISTANCES.map(({ key, label }) => (
          <Chip
            key={key}
            chosen={key === event}
            disabled={isEventFixed(watch)}
            onPress={() => watch.selectEvent(key)}
          >
            {label}
          </Chip>
        ))}
      </div>
      <p class="m-muted">
        {event
          ? '按所选项目保存；已有提交后本轮项目固定。'
          : `按用时仅建议 ${eventLabel(predictEvent(first.ms / 1000))}，保存前必须手选并核对距离。`}
      </p>
    </section>
  )
}

export function RoundSetup({ watch }: { watch: Watch }) {
  const round = watch.round.value
  const begun = hasBegun(round)
  // Counts the current roster from `watch.roster`, while `rosterWords` looks at the round's own
  // `rosterIds` to see whether names were fixed.
  const size = watch.roster.ids.value.length
  return (
    <section class="m-block">
      <SectionHead title="分组与其他计时项目">
        <Button
          look="small ghost"
          disabled={isEventFixed(watch)}
          onPress={() => (watch.sheet.value = 'event')}
        >
          {findSubEvent(round.event)?.label ?? '选择计时项目'}
        </Button>
      </SectionHead>
      {!begun && !watch.offline && <Preparation watch={watch} />}
      <p class="m-muted">{rosterWords(round, size)}</p>
    </section>
  )
}

/**
 * Tells apart three cases: a begun round whose names are not read yet, one still being prepared,
 * and one with its roster fixed. The first must come before the size is used, or it would claim a
 * locked roster that does not exist.
 */
function rosterWords(round: StopwatchRound, size: number): string {
  const begun = hasBegun(round)
  // It may begin without network.
  if (begun && round.rosterIds.length === 0) return '名单还没读到；读到后，本轮名单就固定下来。'
  const who = `${size}人 · ${round.groupId ? '所选分组' : '当前范围'}。每位队员记录从起跑开始的完整用时。`
  if (!begun) return `本轮准备${who}`
  return `本轮已锁定${who}本轮名单固定；需要更换队员请先核对成绩，再开始下一轮。距离可在第一笔提交前调整。`
}

/**
 * A `groupId` of null stands for everyone in the current scope. Group numbers come from the place
 * in the list, so the second group with 8 athletes reads 第2组 · 8人, and its number can change when
 * the list does.
 */
function Preparation({ watch }: { watch: Watch }) {
  const groups = useTrainingStore().groups.value
  const { groupId, mode } = watch.round.value
  const disabled = !watch.canWrite.value
  return (
    <>
      <p class="m-muted">选择已保存分组，或使用当前范围队员。</p>
      <ChipRail label="分组">
        <Chip chosen={groupId === null} disabled={disabled} onPress={() => watch.chooseGroup(null)}>
          全部队员
        </Chip>
        {groups.map(({ id, athleteIds }, at) => (
          <Chip key={id} chosen={id === groupId} disabled={disabled} onPress={() => watch.chooseGroup(id)}>
            {`第${at + 1}组 · ${athleteIds.length}人`}
          </Chip>
        ))}
      </ChipRail>
      <Switch options={MODES} chosen={mode} disabled={disabled} onChoose={watch.chooseMode} />
    </>
  )
}
