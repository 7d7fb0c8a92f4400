import { ifStorageAllows } from '../../../identity/app-storage.ts'
import { ensureTrainingPhoneLink } from '../../../page-kit/guard.ts'
import type { PageServices } from '../../../page-kit/services.ts'

type Deps = Pick<PageServices, 'identity' | 'desktop' | 'host' | 'store' | 'router'>

const TODAY = '/pages/training/index'

const hasToken = ({ identity }: Deps) => identity.tokenStorage.getStorageSync('authToken') !== undefined
const hasSchool = ({ identity }: Deps) => identity.appStorage.text('currentSchoolId') !== undefined
const landingTab = ({ desktop }: Deps) => (desktop.desktopTrainingHost() ? TODAY : '/pages/attendance/index')
const schoolRoute = (invite: string | null) =>
  `/packages/school/index${invite ? `?invite=${encodeURIComponent(invite)}` : ''}`

export const isSignedIn = (deps: Deps): boolean => hasToken(deps) && hasSchool(deps)

/** Only a new visitor stays on the page. An invite is kept for whoever signs in later. */
export async function moveOnIfKnown(deps: Deps, invite: string | null): Promise<void> {
  if (invite) ifStorageAllows(() => deps.identity.appStorage.set('pendingInvite', invite))
  if (!hasToken(deps)) {
    if (deps.desktop.desktopTrainingHost()) await deps.host.ensureAuthFromHost(TODAY)
    return
  }
  const route = invite ? schoolRoute(invite) : landingTab(deps)
  if ((await ensureTrainingPhoneLink(route)) && (invite || hasSchool(deps))) await deps.router.open(route)
}

/** Where a coach who starts here goes on; nowhere when they have been sent to link an account. */
export async function coachStart(deps: Deps, invite: string | null): Promise<string | undefined> {
  if (!(await deps.store.ensureAuth()) || !(await ensureTrainingPhoneLink(schoolRoute(invite))))
    return undefined
  const settled = !invite && deps.store.schools.peek().length > 0 && hasSchool(deps)
  return settled ? landingTab(deps) : schoolRoute(invite)
}
