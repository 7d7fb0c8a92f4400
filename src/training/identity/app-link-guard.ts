import type { TrainingEnv } from '../training-env.ts'
import type { AppRole } from './people.ts'

const DEFAULT_ROUTE = '/pages/training/index'
const INTERNAL_ROUTE = /^\/(pages|packages)\/[\w/-]+(\?.*)?$/

export interface AppLinkGuard {
  /** The route on the screen, with its query, made safe. */
  currentInternalRoute(): string
  /** Relaunches at the page that links a browser to an account. */
  requireAppLink(role: AppRole, returnTo?: string): void
}

/** The route where it is one of this application; anything else becomes today's training. */
export function safeInternalRoute(route: string | null | undefined): string {
  return route && INTERNAL_ROUTE.test(route) ? route : DEFAULT_ROUTE
}

export function createAppLinkGuard(env: TrainingEnv): AppLinkGuard {
  const currentInternalRoute = () =>
    env.INTEGRATED_TRAINING ? safeInternalRoute(env.page.address().hash.slice(1)) : DEFAULT_ROUTE

  return {
    currentInternalRoute,
    requireAppLink(role, returnTo) {
      const back = encodeURIComponent(safeInternalRoute(returnTo || currentInternalRoute()))
      env.router.relaunch(`/packages/appLink/index?role=${role}&returnTo=${back}`)
    },
  }
}
