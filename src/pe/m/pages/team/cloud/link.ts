import type { Env } from '../../../../../kit/env/env.ts'
import { fieldsOf, isPlainObject, textOf } from '../../../../../kit/plain-data.ts'
import type { TeamCloud } from '../../../../team-cloud/create-team-cloud.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { PageLife } from '../../../recording/page-life.ts'

export interface CloudDeps {
  env: Env
  hub: Pick<MHub, 'log'>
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

export function linkTo(deps: CloudDeps): CloudLink {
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

/** A refusal is plain data with the cloud's words; a failure of the network has only the platform's. */
function inWords(failure: unknown): never {
  const { code, message } = isPlainObject(failure) ? failure : fieldsOf(null)
  throw Object.assign(new Error(textOf(message) || '请检查网络后重试'), { code })
}

export const isExpiry = (error: unknown): boolean => fieldsOf(error)['code'] === 'SESSION_EXPIRED'
