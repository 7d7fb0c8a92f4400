import { useLayoutEffect, useMemo, useRef } from 'preact/hooks'
import type { OfflineTrainingSession } from '../identity/offline-session.ts'
import type { Current } from '../identity/people.ts'
import { useTraining } from '../use-training.ts'

/** Whom a page works for. It is the same object for as long as that is the same. */
export interface Scope {
  current: Current
}

export interface SchoolScope extends Scope {
  token: string | null
  schoolId: string | null
  userId: string | null
  /** The offline timing session that stands in for the token, on the page that allows it. */
  offline: OfflineTrainingSession | undefined
  /** User and school in one text. */
  identity: string
}

/** The coach and school of this moment. Once `current()` has been overtaken, it is false for good. */
export function useSchoolScope(allowOffline = false): SchoolScope {
  const { signedIn, offline: grants } = useTraining().identity
  const token = signedIn.token.value
  const offline = allowOffline && !token ? grants.session.value : undefined
  const schoolId = offline?.schoolId || signedIn.currentSchoolId.value
  const userId = offline?.userId || signedIn.user.value?.id || null

  const holds = () =>
    offline
      ? !signedIn.token.peek() && grants.getOfflineTrainingSession() === offline
      : Boolean(token && schoolId) &&
        signedIn.token.peek() === token &&
        signedIn.currentSchoolId.peek() === schoolId &&
        (signedIn.user.peek()?.id || null) === userId

  return useUntilReplaced(
    (inUse) => ({
      token,
      schoolId,
      userId,
      offline,
      identity: JSON.stringify([userId, schoolId]),
      current: () => inUse() && holds(),
    }),
    [token, schoolId, userId, offline],
  )
}

/** For a page that works for nobody in particular: current for as long as it stands. */
export const usePageScope = (): Scope => useUntilReplaced((current) => ({ current }), [])

/** Like `useMemo`, and the value can ask whether it is still the one of a view that still stands. */
export function useUntilReplaced<T>(make: (inUse: Current) => T, keys: readonly unknown[]): T {
  const inUse = useRef<object | undefined>(undefined)
  useLayoutEffect(
    () => () => {
      inUse.current = undefined
    },
    [],
  )
  return useMemo(() => {
    const own = {}
    inUse.current = own
    return make(() => inUse.current === own)
  }, keys)
}
