import type { Env } from '../../../../../kit/env/env.ts'
import { isOnboarded, waitingFirstStart } from '../../../shell/app/first-start.ts'
import type { Role } from './checks.ts'

const ROLE_KEY = 'pe-account-last-role'

/** The role that the forms start in: the address's, else the one last used on this phone. */
export function firstRole({ page, local }: Pick<Env, 'page' | 'local'>): Role {
  const wanted = page.address().hash.slice(1)
  if (wanted === 'teacher' || wanted === 'parent') return wanted
  return local.get(ROLE_KEY) === 'parent' ? 'parent' : 'teacher'
}

export function keepRole({ local }: Pick<Env, 'local'>, role: Role): void {
  try {
    local.set(ROLE_KEY, role)
  } catch {
    // The forms then start for a teacher.
  }
}

export function loginHeading(env: Pick<Env, 'local' | 'session'>): string {
  const hasBeenHere = env.local.get(ROLE_KEY) || (isOnboarded(env) && !waitingFirstStart(env))
  return hasBeenHere ? '欢迎回来' : '欢迎使用澜跃'
}
