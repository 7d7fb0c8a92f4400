import { fieldsOf } from '../../kit/plain-data.ts'

/** The interval timer's default; both times are whole seconds. */
export interface TimerPreset {
  durationMs: number
  rounds: number
  restMs: number
}

/** The fitness rule for tasks that the computer prepares later. There is only the built-in one. */
export interface RuleTemplateReference {
  templateId: 'fitness-builtin-v2'
}

export const BUILTIN_RULE_LABEL = '本机内置体测规则（第2版）'

const HOUR_MS = 3_600_000

export function timerPresetOf(value: unknown): TimerPreset | null {
  const { durationMs, rounds, restMs } = fieldsOf(value)
  const fits =
    isStep(durationMs, 1000, HOUR_MS, 1000) && isStep(rounds, 1, 100, 1) && isStep(restMs, 0, HOUR_MS, 1000)
  return fits ? { durationMs, rounds, restMs } : null
}

export function ruleTemplateOf(value: unknown): RuleTemplateReference | null {
  const { templateId, ...others } = fieldsOf(value)
  return templateId === 'fitness-builtin-v2' && Object.keys(others).length === 0 ? { templateId } : null
}

function isStep(value: unknown, least: number, most: number, step: number): value is number {
  return typeof value === 'number' && value >= least && value <= most && value % step === 0
}
