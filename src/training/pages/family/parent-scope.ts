import { useEffect, useLayoutEffect, useState } from 'preact/hooks'
import { SIGN_IN_CHANGED } from '../../api/client.ts'
import type { Training } from '../../create-training.ts'
import { type HostSnapshot, hostIdentityText } from '../../identity/host-snapshot.ts'
import type { Identity } from '../../identity/identity.ts'
import { type Current, isSameOwner, type TrainingOwner } from '../../identity/people.ts'
import { type Scope, usePageScope, useUntilReplaced } from '../../page-kit/scope.ts'
import type { PageServices } from '../../page-kit/services.ts'
import { useWrite, type Write } from '../../page-kit/use/write.ts'
import { useTraining } from '../../use-training.ts'

/** The parent that a page works for. Without a token it is never current. */
export interface ParentScope extends Scope {
  token: string
  /** Counts the families that the page has worked for. It is the key of whatever holds typed text. */
  families: number
}

interface Held extends Omit<ParentScope, 'current'> {
  parent: TrainingOwner | undefined
  same: Current
}

export const PARENT_SIGN_IN = '/packages/passwordLogin/index?role=parent'

export const parentTokenOf = ({ identity }: Pick<Training, 'identity'>): string =>
  identity.tokenStorage.getStorageSync('parentToken') ?? ''

/** A page that works for a parent, from its opening on. */
export interface ParentPage {
  scope: ParentScope
  /** Neither the app nor the cloud has said yet who the parent is. They are asked again, and the page stays. */
  unreached: boolean
  /** Takes up a token that has changed since. */
  lookAgain(): void
}

/** How a parent's page opens: it takes the account from the phone app, then holds its token or calls `leave`. */
export function useParentPage(leave: () => unknown): ParentPage {
  const services = useTraining()
  const page = usePageScope()
  const [held, hold] = useState<Held>()
  const [unreached, setUnreached] = useState(false)
  const holdPresent = () => {
    const parent = services.identity.storedParent()
    const token = parentTokenOf(services)
    const same = services.identity.watch('parent')
    hold((before) => {
      const isAnother = before !== undefined && !isSameOwner(before.parent, parent)
      return { token, parent, same, families: (before?.families ?? 1) + (isAnother ? 1 : 0) }
    })
  }

  async function open(): Promise<void> {
    const reached = await linkParent(services)
    if (!page.current()) return
    setUnreached(!reached)
    if (!reached) return
    if (parentTokenOf(services)) holdPresent()
    else leave()
  }
  useLayoutEffect(() => void open(), [])
  useOnceReached(unreached, open)

  function lookAgain(): void {
    if (held && !held.same()) holdPresent()
  }
  // Each link brings a new token, also for the same parent.
  const links = services.identity.links.value
  useLayoutEffect(() => {
    if (parentTokenOf(services)) lookAgain()
  }, [links])

  const { token = '', families = 1 } = held ?? {}
  return {
    scope: useUntilReplaced(
      (inUse) => ({ token, families, current: () => inUse() && token !== '' && held?.same() === true }),
      [held],
    ),
    unreached,
    lookAgain,
  }
}

/** Calls `open` again for a page that `linkParent` has left waiting. */
export function useOnceReached(waiting: boolean, open: () => unknown): void {
  const { phase } = useTraining().host.linkState.value
  useEffect(() => {
    if (waiting && phase !== 'retrying') open()
  }, [waiting, phase])
}

/** A page may outlast its parent's token. A press that fails for it says so, and later ones send nothing. */
export function useParentWrite(scope: ParentScope): Write {
  const { overlays } = useTraining()
  const page = usePageScope()
  const { busy, run } = useWrite(scope)
  const sayIfChanged = () => {
    if (page.current() && !scope.current()) overlays.toast(SIGN_IN_CHANGED)
  }
  return {
    busy,
    run(work) {
      sayIfChanged()
      return run(async (current) => {
        try {
          return await work(current)
        } catch (error) {
          sayIfChanged()
          throw error
        }
      })
    },
  }
}

/**
 * Takes the account from the phone app, unless the token that is held is still that account's: a link costs one
 * of the few tickets that an account gets in a minute. False when it has to be tried again.
 */
export async function linkParent({
  host,
  identity,
  router,
}: Pick<PageServices, 'host' | 'identity' | 'router'>): Promise<boolean> {
  if (!host.hasHostAccountBridge()) return true
  if (parentTokenOf({ identity })) {
    // The first page of the stack was launched by the link that brought the token: with a code, a parent can be on a
    // phone whose app is a coach's.
    const isJustLinked = router.pages.peek().stack.length === 1
    if (isJustLinked || (await isStillLinked(identity, await host.askHostAccount()))) return true
    identity.tokenStorage.removeStorageSync('parentToken')
  }
  await host.linkFromHost()
  return host.getLinkState().phase !== 'retrying'
}

/**
 * An app that does not answer has named nobody else. Beside a parent who came by a code, it may name whom it named then.
 */
async function isStillLinked(identity: Identity, told: HostSnapshot | undefined): Promise<boolean> {
  if (!told) return true
  const named = hostIdentityText(told)
  const { role, accountId: userId = '', workspaceId: schoolId = '' } = told.account ?? {}
  if (named && role === 'parent' && isSameOwner(identity.storedParent(), { userId, schoolId })) return true
  if (identity.byCode?.token !== parentTokenOf({ identity })) return false
  const then = await identity.byCode.beside
  return named === (then && hostIdentityText(then))
}
