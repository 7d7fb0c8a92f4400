import { computed, type ReadonlySignal, signal } from '@preact/signals'
import type { PageServices } from '../../page-kit/services.ts'
import { isLocalTab, returnTab } from '../../routes/local-tabs.ts'
import { isShellExempt } from '../../routes/route-classes.ts'
import { FIRST_ROUTE } from '../../routes/routes.ts'

/** Where the coach is, and how far the application has come with them. */
export interface Place {
  path: ReadonlySignal<string>
  /** User and school in one text; empty while either is missing. */
  owner: ReadonlySignal<string>
  /** A coach is linked, on a route that has the chrome. */
  ready: ReadonlySignal<boolean>
  /** Ready, and the vault is open. */
  active: ReadonlySignal<boolean>
  /** The tab that the way back leads to; on a local tab, that one. */
  backTo: ReadonlySignal<string>
  /** The page was opened from a match, which the way back must not close in the middle of the game. */
  overMatch: ReadonlySignal<boolean>
}

export function createPlace({
  router,
  store,
  vault,
}: Pick<PageServices, 'router' | 'store' | 'vault'>): Place {
  const path = computed(() => router.top.value.path)
  const owner = computed(() => {
    const userId = store.user.value?.id
    const schoolId = store.currentSchoolId.value
    return userId && schoolId ? `${userId}|${schoolId}` : ''
  })
  const ready = computed(() => Boolean(store.token.value && owner.value) && !isShellExempt(path.value))
  const backTo = signal<string>(FIRST_ROUTE)
  path.subscribe((now) => {
    backTo.value = isLocalTab(now) ? now : returnTab(now, backTo.peek())
  })
  return {
    path,
    owner,
    ready,
    active: computed(() => ready.value && vault.state.value.ready),
    backTo,
    overMatch: computed(() => router.pages.value.stack.at(-2)?.path === '/packages/matches/detail'),
  }
}
