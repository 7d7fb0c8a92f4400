import type { Training } from '../create-training.ts'
import type { Current } from '../identity/people.ts'
import type { Router } from '../runtime/router/router.ts'

export interface PageGuard {
  /** Sends away whoever may not be on a coach's page; now and then has the cloud confirm the token. */
  check(page: { allowOffline: boolean; stands: Current }): Promise<void>
}

type Deps = Pick<Training, 'env' | 'identity' | 'client' | 'host' | 'desktop' | 'appLink'>

const RECHECK_MS = 300_000
const SCHOOL_PAGE = '/packages/school/index'

export function createPageGuard(deps: Deps, router: Pick<Router, 'relaunch' | 'replace' | 'top'>): PageGuard {
  const { env, identity, client, host, desktop, appLink } = deps
  const teacherToken = () => identity.tokenStorage.getStorageSync('authToken')

  async function sendForToken(): Promise<void> {
    if (!env.INTEGRATED_TRAINING) return router.relaunch('/pages/home/index')
    const route = appLink.currentInternalRoute()
    if (!host.hasHostAccountBridge() && !desktop.desktopTrainingHost())
      return appLink.requireAppLink('teacher', route)
    return host.ensureAuthFromHost(route)
  }

  async function verify(token: string, stands: Current): Promise<void> {
    const { verified } = identity
    if (verified?.token === token && env.clock.now() - verified.at < RECHECK_MS) return
    try {
      await client.get('/schools/mine')
      if (stands() && teacherToken() === token) identity.verified = { token, at: env.clock.now() }
    } catch {
      // The client has dealt with an ended session; after other trouble the next page asks again.
    }
  }

  return {
    async check({ allowOffline, stands }) {
      const token = teacherToken()
      if (!token)
        return allowOffline && identity.offline.getOfflineTrainingSession() ? undefined : sendForToken()
      const needsSchool =
        !identity.appStorage.text('currentSchoolId') && router.top.peek().path !== SCHOOL_PAGE
      if (needsSchool) void router.replace(SCHOOL_PAGE)
      return verify(token, stands)
    },
  }
}

/** A linked account is all that training asks for: nobody is held up over a phone number. */
export const ensureTrainingPhoneLink = async (_route: string): Promise<boolean> => true
