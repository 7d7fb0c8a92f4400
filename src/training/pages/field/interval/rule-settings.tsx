/*
 * Shows whether the built-in rule is the user's default, and lets the user choose it, sync again
 * or settle a conflict. Each of these goes through run, which performs the optional action and the
 * following sync in a write slot, then replaces the whole view with the result. A new scope brings
 * a new slot, and with it an empty view and a fresh read.
 */
import { useLayoutEffect, useState } from 'preact/hooks'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import { useSchoolScope, useUntilReplaced } from '../../../page-kit/scope.ts'
import { createWriteSlot } from '../../../page-kit/slots.ts'
import { BUILTIN_RULE_LABEL } from '../../../presets/whitelists.ts'
import { useLaterShow } from '../../../runtime/page/life.ts'
import { useTraining } from '../../../use-training.ts'
import { ConflictPanel } from './conflict-panel.tsx'
import { BUILTIN_RULE, NO_RULE_READ, type RuleAction, syncRule } from './rule-sync.ts'

export function RuleSettings() {
  const { env, presets } = useTraining()
  const sync = presets.rulePresetSync
  const scope = useSchoolScope()
  const slot = useUntilReplaced((inUse) => createWriteSlot(inUse), [scope])
  const [{ chosen, conflict, message }, setRule] = useState(NO_RULE_READ)
  const busy = slot.busy.value

  async function run(action?: RuleAction): Promise<void> {
    const outcome = await slot.run(() => syncRule(sync, action))
    // Without an outcome the view stays as it is. A failure changes only the message, so the known
    // choice and an open conflict are not lost.
    if (outcome)
      setRule((rule) => (outcome.ok ? outcome.value : { ...rule, message: '读取或保存失败，请稍后重试' }))
  }

  // The wrapper passes no argument on, so nothing the caller hands over can be taken for an
  // action.
  useLaterShow(() => run())
  useLayoutEffect(() => {
    // The view is emptied before the read, or the former scope's choice would stand until the new
    // answer comes. The listener returned below goes with the old slot.
    setRule(NO_RULE_READ)
    void run()
    return env.page.on('online', () => run())
  }, [slot])

  return (
    <section class="m-block">
      <SectionHead title="工作规则" />
      <b>{chosen ? `${BUILTIN_RULE_LABEL} · 已选用` : BUILTIN_RULE_LABEL}</b>
      <p class="m-muted">用于电脑以后准备的体测任务；手机已接收的任务继续使用原规则，不重新解释历史成绩。</p>
      <div class="interval-actions">
        <Button look="small ghost" disabled={busy} onPress={() => run(() => sync.save(BUILTIN_RULE))}>
          设为我的默认体测规则
        </Button>
        <Button look="small ghost" disabled={busy} onPress={() => run()}>
          重新同步
        </Button>
      </div>
      <p class="m-muted" role="status">
        {message}
      </p>
      {conflict && (
        <ConflictPanel
          conflict={conflict}
          keepLabel="保留本机"
          disabled={busy}
          onRefresh={() => run(sync.refreshConflict)}
          onResolve={(takeRemote) => run(() => sync.resolveConflict(takeRemote))}
        >
          <p>{`本机：${BUILTIN_RULE_LABEL}；云端：${conflict.remote ? BUILTIN_RULE_LABEL : '暂时无法读取'}`}</p>
        </ConflictPanel>
      )}
    </section>
  )
}
