import { useLayoutEffect, useState } from 'preact/hooks'
import { SIGN_IN_CHANGED } from '../../api/client.ts'
import type { Training } from '../../create-training.ts'
import type { Current } from '../../identity/people.ts'
import { type Scope, useUntilReplaced } from '../../page-kit/scope.ts'
import type { PageServices } from '../../page-kit/services.ts'
import { useWrite, type Write } from '../../page-kit/use/write.ts'
import { useTraining } from '../../use-training.ts'

/** The parent that a page works for. Without a token it is never current. */
export interface ParentScope extends Scope {
  token: string
}

interface Held {
  token: string
  same: Current
}

export const PARENT_SIGN_IN = '/packages/passwordLogin/index?role=parent'

export const parentTokenOf = ({ identity }: Pick<Training, 'identity'>): string =>
  identity.tokenStorage.getStorageSync('parentToken') ?? ''

/**
 * How a parent's page opens: it takes the account from the phone app, then holds its token or calls `leave`.
 * `lookAgain` takes up a token that has changed since.
 */
export function useParentScope(leave: () => unknown): { scope: ParentScope; lookAgain: () => void } {
  const services = useTraining()
  const [held, hold] = useState<Held>()
  const present = (): Held => ({ token: parentTokenOf(services), same: services.identity.watch('parent') })

  useLayoutEffect(() => {
    let stands = true
    void linkParent(services).then(() => {
      if (!stands) return
      if (parentTokenOf(services)) hold(present())
      else leave()
    })
    return () => {
      stands = false
    }
  }, [])

  const token = held?.token ?? ''
  return {
    scope: useUntilReplaced(
      (inUse) => ({ token, current: () => inUse() && token !== '' && held?.same() === true }),
      [held],
    ),
    lookAgain() {
      if (held && !held.same()) hold(present())
    },
  }
}

/** A page may outlast its parent's token. A press then sends nothing, and says why. */
export function useParentWrite(scope: ParentScope): Write {
  const { overlays } = useTraining()
  const { busy, run } = useWrite(scope)
  return {
    busy,
    run(work) {
      if (!scope.current()) overlays.toast(scope.token ? SIGN_IN_CHANGED : '请先登录')
      return run(work)
    },
  }
}

async function linkParent(services: Pick<PageServices, 'host' | 'router' | 'identity'>): Promise<void> {
  // The first page of the stack that finds a token was launched by the link that brought it.
  const justLinked = services.router.pages.peek().stack.length === 1 && parentTokenOf(services) !== ''
  if (services.host.hasHostAccountBridge() && !justLinked) await services.host.linkFromHost()
}
