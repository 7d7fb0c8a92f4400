import type { Training } from '../../../create-training.ts'
import { ACTIVE_ROLE_KEY, PARENT_KEYS } from '../../../identity/app-session.ts'
import type { AppRole, Current, TeacherExchange } from '../../../identity/people.ts'
import { NOBODY, RESET_VALUES } from '../../../store/state.ts'

export type IdentityDeps = Pick<Training, 'env' | 'identity' | 'store' | 'session' | 'host'>

const COACH_KEYS = ['authUser', 'authSchools', 'currentSchoolId', 'currentTeamId']

/** The role and token that this device is linked with. */
export function linkedAs({
  identity,
}: IdentityDeps): { role: AppRole; token: string | undefined } | undefined {
  const role = identity.appStorage.text('appLinkedRole')
  if (role !== 'teacher' && role !== 'parent') return undefined
  return {
    role,
    token: identity.tokenStorage.getStorageSync(role === 'teacher' ? 'authToken' : 'parentToken'),
  }
}

/** Makes the person of an exchange the one who works here. Fails for an exchange that names nobody. */
export async function adopt(
  deps: IdentityDeps,
  exchange: TeacherExchange | undefined,
  current: Current,
): Promise<{ schoolsWarning: boolean }> {
  if (exchange?.role === 'teacher') return deps.session.persistTeacherExchange(exchange, current)
  if (!exchange?.parent || !exchange.sessionToken) throw new Error('The exchange names nobody')
  const { appStorage, tokenStorage } = deps.identity
  forgetCoach(deps)
  appStorage.remove('coachProfile')
  tokenStorage.setStorageSync('parentToken', exchange.sessionToken)
  deps.identity.byCode = { token: exchange.sessionToken, beside: deps.host.askHostAccount() }
  appStorage.set('parentSchoolId', exchange.schoolId)
  appStorage.set('parentProfile', exchange.parent)
  appStorage.set('appLinkedRole', 'parent')
  deps.env.local.set(ACTIVE_ROLE_KEY, 'parent')
  return { schoolsWarning: false }
}

/** The phone app then keeps whoever holds the phone out of the teacher's pages. */
export function forget(deps: IdentityDeps, role: AppRole): void {
  const { appStorage, tokenStorage } = deps.identity
  if (role === 'teacher') forgetCoach(deps)
  else {
    tokenStorage.removeStorageSync('parentToken')
    appStorage.remove(...PARENT_KEYS)
  }
  appStorage.remove('appLinkedRole')
  deps.env.local.set(ACTIVE_ROLE_KEY, 'locked')
}

/** The gate locks the vault when it sees its owner go. */
function forgetCoach({ identity, store }: IdentityDeps): void {
  identity.tokenStorage.removeStorageSync('authToken')
  identity.appStorage.remove(...COACH_KEYS)
  store.invalidateAccountReads()
  store.setState({ ...NOBODY, ...RESET_VALUES })
}
