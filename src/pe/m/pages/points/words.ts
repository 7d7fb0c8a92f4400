/*
 * Builds the Chinese wording for points: the counts of what waits, the label for undo, the current
 * rule and the fate of the latest undo. A pending operation first goes through `displayOf`, which
 * fills each gap with a default, and `stepText` turns the result into a sentence. An undo intent
 * brings such a display with it or has none. The functions are pure and keep no state.
 */
import type { PointsRule } from '../../../points/rules.ts'
import type { PointsFate } from '../../recording/sending/points-undo.ts'
import type { PointsLastStep, PointsPendingOp, PointsUndoIntent } from './drafts/format.ts'

type Display = NonNullable<PointsUndoIntent['display']>

/**
 * Only a gain needs its sign added: 3 becomes "+3", while 0 stays "0" and -2 stays "-2".
 */
export const signed = (points: number): string => (points > 0 ? `+${points}` : String(points))

export const ruleName = ({ name, rule_id }: PointsRule): string => name || rule_id

/** Who got what, as an undo remembers it. */
export function displayOf(op: PointsPendingOp): Display {
  // A scope makes it a group's operation, and it is tested again for `collective`. A delta that is
  // no number counts as 0, so no text shows NaN.
  return {
    target: op.scope ? op.group_name || '小组' : op.name || '当前学生',
    collective: op.scope !== undefined,
    rule: op.rule_name || '积分',
    delta: Number(op.delta) || 0,
  }
}

export function countText(waiting: number, held: number): string {
  return withHeld(waiting > 0 ? `${waiting} 笔还没提交` : '', held)
}

export function footText(waiting: number, held: number): string {
  return withHeld(waiting > 0 ? `${waiting} 笔还没发到电脑` : '点一下就保存并发送', held)
}

export function undoLabel(last: PointsLastStep | null): string {
  if (!last?.op) return '撤销上一步'
  const { target, delta } = displayOf(last.op)
  return `撤销上一步 · ${target} ${signed(delta)}`
}

export function currentRuleText(rule: PointsRule | undefined): string {
  return `当前：${rule ? ruleName(rule) : '待选择'} ${signed(rule?.delta ?? 0)} 分 · 点学生记分`
}

export function undoTargetText(last: PointsLastStep | null): string {
  return last?.op ? `撤销对象：${stepText(displayOf(last.op))}。` : ''
}

export function latestUndoText({ display }: PointsUndoIntent, fate: PointsFate): string {
  const outcome =
    fate === 'committed' ? '更正已确认' : fate === 'failed' ? '更正失败，原记录保留' : '更正待电脑确认'
  return `最近撤销：${display ? stepText(display) : '原积分保留作核对'}；${outcome}。`
}

function withHeld(text: string, held: number): string {
  // Empty text and the `false` of a zero count both drop out, so the separator stands only between
  // two real parts.
  return [text, held > 0 && `${held} 笔需要确认是谁`].filter(Boolean).join(' · ')
}

function stepText({ target, collective, rule, delta }: Display): string {
  return `${target}${collective ? '的集体分' : ''}，${rule} ${signed(delta)} 分`
}
