import { useLayoutEffect } from 'preact/hooks'
import type { Current } from '../../identity/people.ts'
import { useLaterShow, useNewest, usePullDown } from '../../runtime/page/life.ts'
import { type Scope, useUntilReplaced } from '../scope.ts'
import { createLoadSlot, type Loaded } from '../slots.ts'

export interface Load<T> extends Loaded<T> {
  reload(): Promise<void>
}

/**
 * Reads at once, on every later show and on pull-down. When the scope or a key changes, what was read is gone
 * in the same drawing and is read anew. It says `loading` while the scope has nobody to read for.
 */
export function useLoad<T>(
  scope: Scope,
  keys: readonly unknown[],
  read: (current: Current) => Promise<T>,
): Load<T> {
  const load = useLoadOnce(scope, keys, read)
  useLaterShow(load.reload)
  usePullDown(load.reload)
  return load
}

/** The same for a page that does not read again when it is shown again. */
export function useLoadOnce<T>(
  scope: Scope,
  keys: readonly unknown[],
  read: (current: Current) => Promise<T>,
): Load<T> {
  const newestRead = useNewest(read)
  const { state, reload } = useUntilReplaced(
    (inUse) => {
      const slot = createLoadSlot<T>(() => inUse() && scope.current())
      return { state: slot.state, reload: () => slot.load(newestRead.current) }
    },
    [scope, ...keys],
  )
  useLayoutEffect(() => void reload(), [reload])
  return { ...state.value, reload }
}

/** For a session that keeps its own reads: at once, on every later show and on pull-down. */
export function useReads(read: () => unknown): void {
  useLayoutEffect(() => void read(), [read])
  useLaterShow(() => read())
  usePullDown(() => read())
}
