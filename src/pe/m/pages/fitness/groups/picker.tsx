/*
 * Lets the user set the testing plan and move from group to group. GroupPicker works out whether a
 * result still lacks its student and hands that to its two parts: Plan, which sets order, range,
 * size and group, and Steps, which offers the next move. Both read `groups` and act through
 * `planning`. While a timing is open neither is drawn, and only the hint remains.
 */
import { useComputed } from '@preact/signals'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Notice } from '../../../../../kit/ui/status/notice.tsx'
import type { ItemProps } from '../item-test.ts'
import { genderScopeNote } from '../opening/eligibility.ts'
import type { Pupil } from '../opening/pupils.ts'
import { Choice } from '../screen/choice.tsx'
import { groupSizeOf, hasUnassignedScore } from '../work/work.ts'
import { type Group, groupHint } from './groups.ts'

const ORDERS = [
  { value: 'number', label: '按学号顺序' },
  { value: 'roster', label: '按名单顺序' },
]
const RANGES = [
  { value: 'all', label: '全体学生' },
  { value: 'male', label: '仅男生' },
  { value: 'female', label: '仅女生' },
]
/**
 * A size of 1 is worded as testing one by one instead of as a group.
 */
const SIZES = [8, 7, 6, 4, 1].map((size) => ({
  value: size,
  label: size > 1 ? `每组 ${size} 人` : '逐个测试',
}))

/** In which order, which range and how many at a time, and whose turn it is. While a timing is open it only tells. */
export function GroupPicker({ item }: ItemProps) {
  const { desk, sheet, groups } = item
  // Computed so that this component follows the yes or no, not each change of the work from which
  // it is derived.
  const waiting = useComputed(() => hasUnassignedScore(sheet.work.value)).value
  const note = genderScopeNote(desk.test, sheet.project)
  return (
    <section class="m-block" id="group-picker">
      <h2>测试安排</h2>
      {!desk.timing.value && (
        <>
          <Plan item={item} busy={waiting || desk.test.identityText !== ''} />
          <Steps item={item} waiting={waiting} />
        </>
      )}
      <p class="m-muted" id="group-hint">
        {groupHint(desk, groups, sheet.project.timing, waiting)}
      </p>
      {note && <Notice tone="warn">{note}</Notice>}
    </section>
  )
}

/**
 * What a Choice hands back is narrowed before it reaches the plan: an order other than 'roster'
 * becomes 'number', and a range other than the two sexes becomes 'all'. The size has a further
 * lock, as it cannot change once the sheet has rows.
 */
function Plan({ item: { sheet, groups, planning }, busy }: ItemProps & { busy: boolean }) {
  const { testOrder, testGender, groupSize, groupIndex } = groups.plan.value
  // A partly finished group locks order, range and size, which would cut the groups anew. The
  // choice of group depends on `busy` alone, so one can still go to another group and come back;
  // only the whole-class option is closed as well.
  const locked = busy || groups.hasPartial()
  // -1 is also the index that the plan reports when no group is chosen, so this option is then the
  // selected one.
  const whole = { value: -1, label: '全班一起（不分组）', disabled: locked }
  return (
    <div class="fitness-pairs">
      <Choice
        id="group-order"
        label="测试顺序"
        value={testOrder}
        options={ORDERS}
        disabled={locked}
        onChoose={(order) => planning.changePlan({ testOrder: order === 'roster' ? order : 'number' })}
      />
      <Choice
        id="group-gender"
        label="测试范围"
        value={testGender}
        options={RANGES}
        disabled={locked}
        onChoose={(sex) =>
          planning.changePlan({ testGender: sex === 'male' || sex === 'female' ? sex : 'all' })
        }
      />
      <Choice
        id="group-size"
        label="每轮人数"
        value={groupSize}
        options={SIZES}
        disabled={locked || sheet.rows.value.length > 0}
        onChoose={(size) => planning.changePlan({ groupSize: groupSizeOf(size) })}
      />
      <Choice
        id="group-select"
        label="选择本轮学生"
        value={groupIndex}
        options={[
          whole,
          ...groups.all.value.map((group, at) => ({ value: at, label: groupLabel(group, at) })),
        ]}
        disabled={busy}
        onChoose={(index) => planning.chooseGroup(Number(index))}
      />
    </div>
  )
}

function Steps({ item: { desk, sheet, groups, planning }, waiting }: ItemProps & { waiting: boolean }) {
  const chosen = groups.chosen.value
  // False when no group is chosen, which leaves the first button free to start group 1. With a
  // group chosen, that button waits until each of its students has a result.
  const unfinished = groups.isUnfinished(chosen)
  const blocked = desk.test.identityText !== ''
  // Assigning in list order needs exactly one free result for each student and nobody done yet: a
  // group of 8 needs 8, and 7 or 9 keep the button disabled. The skip button has its own
  // condition, that another unfinished group exists.
  const unassigned = sheet.rows.value.filter(({ assigned }) => !assigned).length
  return (
    <div class="fitness-steps">
      <Button
        id="group-next"
        look="small"
        disabled={groups.all.value.length === 0 || unfinished || blocked}
        onPress={planning.continueWithNext}
      >
        {chosen ? '继续下一组' : '开始第 1 组'}
      </Button>
      {chosen && sheet.project.timing && (
        <Button
          id="group-assign"
          look="small"
          disabled={groups.done(chosen) > 0 || unassigned !== chosen.length || blocked}
          onPress={() => void planning.assignInOrder()}
        >
          核对后按名单归属
        </Button>
      )}
      {unfinished && groups.nextUnfinished() >= 0 && !blocked && (
        <Button
          id="group-skip"
          look="small ghost"
          disabled={waiting}
          onPress={() => void planning.skipGroup()}
        >
          暂跳本组未测学生
        </Button>
      )}
      {chosen && (
        <Button id="group-exit" look="small ghost" onPress={() => void planning.exitGroups()}>
          退出分组，回全班
        </Button>
      )}
    </div>
  )
}

function groupLabel(group: Group, at: number): string {
  // The number is preferred and the name stands in where there is none. The third group, with
  // numbers 17 to 24, reads “第 3 组 · 17—24（8 人）”.
  const short = (pupil: Pupil | undefined) => pupil?.number || pupil?.name
  return `第 ${at + 1} 组 · ${short(group[0])}—${short(group.at(-1))}（${group.length} 人）`
}
