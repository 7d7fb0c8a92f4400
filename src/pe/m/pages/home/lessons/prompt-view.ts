/*
 * Turns a lesson into the words and buttons of its prompt, without touching the screen. The class
 * found for the lesson and the state of its PE scope decide nearly all of it: the message, whether
 * a plan is looked up, and which actions are offered.
 */
import { resolveScope } from '../../../score-entry/class-scope/resolve.ts'
import type { EffectiveLesson } from '../../../shell/schedule/days.ts'
import type { HomeContext } from '../context.ts'
import { lessonClassOf, unitOf } from './class.ts'

export type PromptAction = 'rollcall' | 'fitness' | 'test' | 'plan' | 'class'

export interface PromptView {
  time: string
  title: string
  message: string
  plan: string
  /** The ways on, the main one first. */
  actions: readonly { action: PromptAction; label: string }[]
}

const LABELS: Readonly<Record<PromptAction, string>> = {
  rollcall: '开始点名 ›',
  fitness: '登记体质健康 ›',
  test: '记录课堂考核 ›',
  plan: '查看本课教案 ›',
  class: '核对班级名单 ›',
}

/** What there is to say at the beginning of a lesson, and what can be done in it. */
export function promptView({ config }: Pick<HomeContext, 'config'>, lesson: EffectiveLesson): PromptView {
  const found = lessonClassOf(config, lesson)
  // Stays undefined when no class is found, which messageOf treats as a case of its own.
  const state = found && resolveScope(config, { rosterClassId: found.id, className: found.name }).state
  const ready = state === 'active'
  const unit = ready ? unitOf(config, lesson) : undefined
  const { period, startTime, endTime, subject } = lesson
  // The order here is the order of the buttons. A class removed from PE is found but not ready, so
  // it gets 'fitness' alone; an unknown class gets 'class' alone. One of these two is present in
  // either case.
  const actions: readonly (PromptAction | false)[] = [
    ready && 'rollcall',
    found !== undefined && 'fitness',
    ready && 'test',
    unit !== undefined && 'plan',
    !found && 'class',
  ]
  // Period 2 from 10:05 to 10:50 reads 第2节 · 10:05—10:50; parts that are missing drop out with
  // their separators.
  return {
    time: `${period ? `第${period}节 · ` : ''}${startTime ?? ''}${endTime ? `—${endTime}` : ''}`,
    title: `${found?.name ?? '待核对班级'} · ${subject || '体育课'}`,
    message: messageOf(state),
    plan: planOf(unit, ready),
    actions: actions.flatMap((action) => (action ? { action, label: LABELS[action] } : [])),
  }
}

function messageOf(state: ReturnType<typeof resolveScope>['state'] | undefined): string {
  switch (state) {
    case 'active':
      return '这节课开始了。下面的记录会自动使用本班学生名单。'
    case 'removed':
      return '这个班已从体育课移出。点名和课堂考核前，请先在电脑端恢复本班。'
    case undefined:
      return '课表班级与学生名单尚不能唯一对应，请先核对班级，暂不自动记入学生。'
    default:
      return '学生名单已找到，体育课班级身份尚未核对。请先在电脑端“班级体育课”确认本班，再刷新手机名单。'
  }
}

/**
 * A completed unit wins over a next lesson. A unit is passed only for a ready class, so the last
 * line serves lessons without one.
 */
function planOf(unit: ReturnType<typeof unitOf>, ready: boolean): string {
  if (unit?.completed) return '本单元已完成，可查看历史课时或在电脑设置下一单元。'
  if (unit?.next) {
    const { no, content } = unit.next
    return `按已确认进度，建议第${no}课：${content || unit.progress.unitTitle || '请查看教案'}。`
  }
  return ready ? '按本节班级点名；如需测试或考核，请先核对项目。' : '先核对班级身份，再开始点名或课堂考核。'
}
