import { computed, type ReadonlySignal } from '@preact/signals'
import type { Desk } from '../desk.ts'
import type { Pupil } from '../opening/pupils.ts'
import { PE_FITNESS_TASK_MODE } from '../opening/task-mode.ts'
import type { ItemWork } from '../work/item.ts'
import type { TestingPlan } from '../work/work.ts'

export type Group = readonly Pupil[]

/** The class cut into groups by the testing plan, and how far each of them is. */
export interface Groups {
  /** With an index past the last group it is the whole class's turn. */
  readonly plan: ReadonlySignal<TestingPlan>
  readonly all: ReadonlySignal<readonly Group[]>
  /** Nothing while it is the whole class's turn. */
  readonly chosen: ReadonlySignal<Group | undefined>
  /** How many of the group have a result. */
  done(group: Group): number
  isUnfinished(group: Group | undefined): boolean
  /** Some group has been begun and not finished: order, range and size are locked. */
  hasPartial(): boolean
  /** The next unfinished group after the chosen one, round the end; -1 when there is no other. */
  nextUnfinished(): number
  /** The student is in the chosen group or, without one, in any. */
  inRound(pupil: Pupil): boolean
}

export function groupsOf({ sheet, standing }: ItemWork): Groups {
  const part = <Name extends keyof TestingPlan>(name: Name) => computed(() => sheet.work.value[name])
  const [size, index, order, gender] = [
    part('groupSize'),
    part('groupIndex'),
    part('testOrder'),
    part('testGender'),
  ]
  const all = computed(() =>
    PE_FITNESS_TASK_MODE.groupCandidates(sheet.eligible, size.value, {
      order: order.value,
      gender: gender.value,
    }),
  )
  const chosen = computed(() => all.value[index.value])
  const plan = computed(() => ({
    groupSize: size.value,
    groupIndex: chosen.value ? index.value : -1,
    testOrder: order.value,
    testGender: gender.value,
  }))
  const done = (group: Group) => group.filter(({ key }) => standing.completion(key) !== '').length
  const isUnfinished = (group: Group | undefined) => group !== undefined && done(group) < group.length
  return {
    plan,
    all,
    chosen,
    done,
    isUnfinished,
    hasPartial: () => all.value.some((group) => done(group) > 0 && isUnfinished(group)),
    nextUnfinished() {
      const from = plan.value.groupIndex
      const open = all.value.flatMap((group, at) => (at !== from && isUnfinished(group) ? [at] : []))
      return open.find((at) => at > from) ?? open[0] ?? -1
    },
    inRound: (pupil) => (chosen.value ?? all.value.flat()).includes(pupil),
  }
}

/** Says under the plan whose turn it is and what to do next. `waiting`: a result has no student yet. */
export function groupHint({ test, timing }: Desk, groups: Groups, timed: boolean, waiting: boolean): string {
  const [all, chosen, open] = [groups.all.value, groups.chosen.value, timing.value]
  const paused = '计时已暂停，请继续或结束本轮。'
  if (test.identityText) return test.identityText
  if (all.length === 0) return '当前范围没有本项目适用学生。'
  if (!chosen) {
    if (open) return open.running ? '冲线时点击“计次”或对应跑道，结束后逐条选择学生。' : paused
    return `当前范围共 ${all.flat().length} 人，选择一组后开始；名单顺序只用于找人，不代表成绩或冲线顺序。`
  }
  const count = `第 ${all.indexOf(chosen) + 1} 组：本项目已录入 ${groups.done(chosen)}/${chosen.length} 人。`
  if (open) return count + (open.running ? '冲线时点击“计次”或对应跑道。' : paused)
  return [
    count,
    timed
      ? '逐条从全班名单点选归属；实际到达顺序与名单一致时，可核对后批量归属。'
      : '填写成绩后从全班名单点选学生。',
    groups.hasPartial()
      ? ' 部分组未完成：顺序、范围和每组人数已锁定；未测学生不写入成绩，可返回本组补测。'
      : '',
    groups.isUnfinished(chosen) && waiting ? ' 请先归属或撤销待处理成绩。' : '',
  ].join('')
}
