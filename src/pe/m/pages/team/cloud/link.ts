import type { Env } from '../../../../../kit/env/env.ts'
import { fieldsOf, isPlainObject, textOf } from '../../../../../kit/plain-data.ts'
import type { TeamCloud } from '../../../../team-cloud/create-team-cloud.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { PageLife } from '../../../recording/page-life.ts'
import { isAppOrigin } from '../../../shell/app/origin.ts'

const EXPIRED = 'SESSION_EXPIRED'

export interface CloudDeps {
  env: Env
  hub: Pick<MHub, 'log' | 'verifiedOwner'>
  life: Pick<PageLife, 'wait'>
  cloud: TeamCloud
}

/** The cloud, for the account and school that the page was opened with. */
export interface CloudLink extends CloudDeps {
  scope: string
  isCurrent(): boolean
  /** Waits for the cloud's answer; a failure is an error with words for the teacher. */
  answer<T>(request: Promise<T>): Promise<T>
}

/** A session of another teacher or school, which the phone may still hold, is removed, and fails like an expired one. */
export function linkTo(deps: CloudDeps): CloudLink {
  refuseStranger(deps)
  const cloudScope = () => {
    const { accountId, schoolId } = deps.cloud.getSession() ?? {}
    return accountId && schoolId ? JSON.stringify([accountId, schoolId]) : ''
  }
  const scope = cloudScope()
  return {
    ...deps,
    scope,
    isCurrent: () => scope !== '' && scope === cloudScope(),
    answer: (request) => deps.life.wait(request.catch(inWords)),
  }
}

function refuseStranger({ env, hub, cloud }: CloudDeps): void {
  const session = cloud.getSession()
  if (!session || !isAppOrigin(env.page.address())) return
  const { accountId, workspaceId } = hub.verifiedOwner()
  const isOther = (id: string, own: string) => id !== '' && id !== own
  if (!isOther(session.accountId, accountId) && !isOther(session.schoolId, workspaceId)) return
  cloud.clearSession()
  throw Object.assign(new Error('账号或学校已切换'), { code: EXPIRED })
}

/** A refusal is plain data with the cloud's words; a failure of the network has only the platform's. */
function inWords(failure: unknown): never {
  const { code, message } = isPlainObject(failure) ? failure : fieldsOf(null)
  throw Object.assign(new Error(textOf(message) || '请检查网络后重试'), { code })
}

export const isExpiry = (error: unknown): boolean => fieldsOf(error)['code'] === EXPIRED
