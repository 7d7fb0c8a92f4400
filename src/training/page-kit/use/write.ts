import { type Scope, useUntilReplaced } from '../scope.ts'
import { createWriteSlot, type WriteSlot } from '../slots.ts'

export interface Write extends Pick<WriteSlot, 'run'> {
  busy: boolean
}

/**
 * One write at a time. Its outcome is dropped when the scope or a key has changed, or the page is gone.
 *
 *     const outcome = await write.run(() => saveMarks(training, marks))
 *     if (outcome) overlays.toast(outcome.ok ? '已保存' : outcome.error.message)
 */
export function useWrite(scope: Scope, keys: readonly unknown[] = []): Write {
  const slot = useUntilReplaced(
    (inUse) => createWriteSlot(() => inUse() && scope.current()),
    [scope, ...keys],
  )
  return { busy: slot.busy.value, run: slot.run }
}
