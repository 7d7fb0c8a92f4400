import type { Env } from '../../../../kit/env/env.ts'
import { listOf, parseJson, textOf } from '../../../../kit/plain-data.ts'
import type { TimingOrigin } from './record.ts'

/** Whom the stopwatch works for at this moment. */
export interface Owner {
  /** Teacher and school, and the team in the training application; empty while nobody is confirmed. */
  scope: string
  /** The computer pairing; empty on a page without the hub, missing while the hub does not tell. */
  formContext: string | undefined
}

/**
 * `unsettled`: the teacher or the computer is still being confirmed, so the timing is nobody else's yet.
 * `detached`: the teacher's own, but of another team, of a class, or begun beside another computer.
 */
export type Belonging = 'own' | 'unsettled' | 'unowned' | 'detached' | 'other'

/** What the stopwatch takes from the hub, where a page has one. */
export interface FormScopeSource {
  /** Throws while the teacher or the computer is not confirmed. */
  formScope(): string
}

const ACCOUNT_KEY = 'pe-m-account-scope.v1'
const ID = /^[A-Za-z0-9_-]{1,128}$/
const WEB_SCHEMES = ['http:', 'https:', 'file:', 'about:']

type World = Pick<Env, 'session' | 'clock' | 'app' | 'bridge' | 'page'>

/** A page may name owner and computer itself; it does so where it knows them better than the phone. */
export function currentOwner(
  env: World,
  hub: FormScopeSource | undefined,
  given: { owner?: string | undefined; formContext?: string | undefined },
): Owner {
  return {
    scope: given.owner || signedInTeacher(env) || (insideApp(env) ? '' : 'web-local'),
    formContext: given.formContext || formScope(hub),
  }
}

export function belonging(timing: TimingOrigin, owner: Owner): Belonging {
  if (!timing.owner) return 'unowned'
  if (!owner.scope) return 'unsettled'
  if (timing.owner !== owner.scope) return isSameTeacher(timing.owner, owner.scope) ? 'detached' : 'other'
  if (!timing.formContext || timing.formContext === owner.formContext) return 'own'
  return owner.formContext === undefined ? 'unsettled' : 'detached'
}

function isSameTeacher(...scopes: [string, string]): boolean {
  const [one = [], other = []] = scopes.map((scope) => listOf(parseJson(scope)).map(textOf))
  return one.length > 1 && one[0] === other[0] && one[1] === other[1]
}

function signedInTeacher({ session, clock }: World): string | undefined {
  try {
    const account = JSON.parse(session.get(ACCOUNT_KEY) ?? '{}') as Record<string, unknown>
    const ids = [account['accountId'], account['workspaceId']]
    const expiresAt = account['expiresAt']
    const known = ids.every((id) => typeof id === 'string' && ID.test(id)) && Number.isSafeInteger(expiresAt)
    return known && Number(expiresAt) > clock.now() ? JSON.stringify(ids) : undefined
  } catch {
    return undefined
  }
}

function insideApp({ app, bridge, page }: World): boolean {
  return (
    app()?.isNative() === true ||
    bridge('peAccount') !== undefined ||
    !WEB_SCHEMES.includes(page.address().protocol)
  )
}

function formScope(hub: FormScopeSource | undefined): string | undefined {
  if (!hub) return ''
  try {
    return hub.formScope()
  } catch {
    return undefined
  }
}
