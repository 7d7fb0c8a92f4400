import type { Current } from '../../identity/people.ts'
import { useTraining } from '../../use-training.ts'
import { type Scope, useUntilReplaced } from '../scope.ts'
import type { PageServices } from '../services.ts'

/**
 * A page's state and actions, made anew when the scope or a key changes: nothing typed or read is carried over.
 * `current` is false once the session has been replaced or its page is gone.
 */
export function useSession<Session>(
  scope: Scope,
  keys: readonly unknown[],
  create: (services: PageServices, current: Current) => Session,
): Session {
  const services = useTraining()
  return useUntilReplaced((inUse) => create(services, () => inUse() && scope.current()), [scope, ...keys])
}
