import { isReservedName, type LocalScheme } from '../../../../final/local-batch/batch.ts'
import type { ProjectSettings } from '../../../../final/local-batch/settings.ts'
import { looksLikeFormula } from '../../../../final/score-file/limits.ts'
import {
  areInOrder,
  areReachable,
  type LevelLines,
  LINE_KEYS,
  setLines,
} from '../../../../final/scoring/level-lines.ts'
import { SCHEME_MODES } from '../../../../final/scoring/scheme.ts'
import { isItemName, requireItemCount } from '../../../../final/set-up/request.ts'

/** What stands in a form at the moment of a tap. */
export interface Filled {
  /** Empty for a field that is not there, and for a box that is not ticked. */
  text(name: string): string
  /** The values of the ticked boxes of this name. */
  ticked(name: string): string[]
  /** A number field holds something that is no number yet, and so reads as empty. */
  isUnfinished(name: string): boolean
}

export function manualProjectNames(form: Filled): string[] {
  const typed = form.text('others').split(/\r\n?|\n/)
  const names = [...form.ticked('preset'), ...typed.map((line) => line.trim()).filter(Boolean)]
  requireItemCount(names)
  const faulty = names.find((name, at) => !isFree(name) || names.indexOf(name) < at)
  if (faulty !== undefined) throw new Error(`项目名称重复或无效：${faulty}`)
  return names
}

export function collectLocalSettings(form: Filled, projects: readonly { name: string }[]): ProjectSettings {
  return Object.fromEntries(
    projects.map(({ name }, at) => [
      name,
      { mode: form.text(`mode-${at}`), maxScore: form.text(`max-${at}`), weight: form.text(`weight-${at}`) },
    ]),
  )
}

/** Throws, in the teacher's words, for a total or lines that cannot hold. */
export function collectLocalScheme(form: Filled): LocalScheme {
  const mode = SCHEME_MODES.find((known) => known === form.text('scheme')) ?? 'sum'
  const maxTotal = mode === 'sum' ? null : Number(form.text('total'))
  if (maxTotal !== null && !(maxTotal > 0)) throw new Error('总评满分须大于 0')
  if (LINE_KEYS.some(form.isUnfinished)) throw new Error('等级线有未完成的数字输入，请核对后保存')

  const filled = LINE_KEYS.filter((key) => form.text(key).trim())
  const bands: LevelLines = Object.fromEntries(
    filled.map((key) => [
      key,
      { value: Number(form.text(key)), op: form.text(`${key}-op`) === 'gt' ? 'gt' : 'gte' },
    ]),
  )
  const areNumbers = setLines(bands).every(({ value }) => Number.isFinite(value) && value >= 0)
  if (!areNumbers || (maxTotal !== null && !areReachable(bands, maxTotal))) {
    throw new Error('等级线须在总评满分范围内')
  }
  if (!areInOrder(bands)) throw new Error('已填写的等级线须逐档更严格；同分值仅可“超过”高于“达到”')
  return { mode, maxTotal, bands: filled.length > 0 ? bands : null }
}

function isFree(name: string): boolean {
  return isItemName(name) && !looksLikeFormula(name) && !isReservedName(name)
}
