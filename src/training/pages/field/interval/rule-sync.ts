/*
 * Runs an optional action on the rule preset, asks the cloud, and turns the state of the sync into
 * what the settings show.
 */
import type { PresetSync } from '../../../presets/sync-engine.ts'
import type { PresetConflict, PresetStatus } from '../../../presets/sync-state.ts'
import type { RuleTemplateReference } from '../../../presets/whitelists.ts'

export interface RuleView {
  chosen: boolean
  conflict: PresetConflict<RuleTemplateReference> | null
  message: string
}

export type RuleAction = () => Promise<PresetStatus>

export const BUILTIN_RULE: RuleTemplateReference = { templateId: 'fitness-builtin-v2' }

export const NO_RULE_READ: RuleView = { chosen: false, conflict: null, message: '' }

const STATUS_TEXTS = {
  saved: '默认规则已保存',
  queued: '已保存在本机，联网后补发',
  conflict: '云端也有修改，请核对后选择',
  'not-authenticated': '请重新登录教师账号',
  'storage-failed': '本机保存失败，请检查空间后重试',
  'read-failed': '暂时读不到云端，已有选择保留',
}

/** How the default rule stands after the action, and after asking the cloud. */
export async function syncRule(
  sync: PresetSync<RuleTemplateReference>,
  action?: RuleAction,
): Promise<RuleView> {
  // The action must finish before the pull, so that the value and the conflict returned already
  // reflect it.
  const result = await action?.()
  const value = await sync.pull()
  // The action's own status wins over that of the pull: after a save that answered 'saved', the
  // message reports the save. Without one, the engine's status after the pull counts.
  const status = result ?? sync.status()
  return {
    chosen: value?.templateId === BUILTIN_RULE.templateId,
    conflict: sync.conflict(),
    message: status ? STATUS_TEXTS[status] : '尚未设置默认规则',
  }
}
