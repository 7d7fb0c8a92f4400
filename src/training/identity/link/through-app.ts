/*
 * Exchanges a ticket from the phone app for a cloud session and takes it over. The app's account
 * is read before and after the exchange, and both must match each other and the person the cloud
 * returned; otherwise the app session is cleared. When the cloud can't be reached, the offline
 * grant decides the result. A held offline session gives way only after its vault is closed.
 */
import { fieldsOf, textOf } from '../../../kit/plain-data.ts'
import { pause } from '../../../kit/time/pause.ts'
import { errorInfo } from '../../api/error-classifier.ts'
import { type HostAccount, hostIdentityText } from '../host-snapshot.ts'
import { isSameOwner, type TeacherExchange } from '../people.ts'
import { type Attempt, failed, type LinkDeps, type LinkResult } from './deps.ts'
import type { OfflineGrant } from './offline-grant.ts'
import type { LinkFailure } from './status.ts'

type Exchanged = { exchange: TeacherExchange | undefined } | { reason: LinkFailure }

const PAUSE_MS = 800

/** Links the account of the phone app, provided that the app has the same one before and after the exchange. */
export async function linkThroughApp(
  deps: LinkDeps,
  grant: OfflineGrant,
  attempt: Attempt,
): Promise<LinkResult> {
  const { env, identity, app, session } = deps
  const signedOut = () => {
    // After a sign-out has begun, the session is no longer this attempt's to clear.
    if (attempt.current()) session.clearAppSession()
    return failed('signed_out')
  }

  if (!env.page.online()) return grant.fallBack(attempt)
  // Asks a second time only if no reply came. A reply that says no is taken as it is.
  const before = (await app.ask('status')) ?? (await app.ask('status'))
  // A silent app does not end an offline session that is already held; the fallback judges whether
  // it is still valid.
  if (!before && identity.offline.hasOfflineTrainingSession()) return grant.fallBack(attempt)
  if (!before?.ok) return failed('bridge_unavailable')
  const hostIdentity = hostIdentityText(before.snapshot)
  if (!hostIdentity) return signedOut()

  const outcome = await exchangeTicket(deps)
  if ('reason' in outcome)
    return outcome.reason === 'network' ? grant.fallBack(attempt) : failed(outcome.reason)
  const { exchange } = outcome
  const after = await app.ask('status')
  // The account may have been switched in the app during the exchange, and the new session would
  // then belong to someone else.
  const same = attempt.current() && after?.ok && hostIdentityText(after.snapshot) === hostIdentity
  return same && exchange && isFor(after.snapshot.account, exchange)
    ? takeOver(deps, exchange, attempt)
    : signedOut()
}

/** A ticket is good for one exchange, so the second try needs a new one. */
async function exchangeTicket({ env, app, api }: LinkDeps): Promise<Exchanged> {
  const exchange = async (ticket: string) => ({
    exchange: (await api.appLinkApi.nativeH5Exchange(ticket)).data,
  })
  const laterTicket = () => pause(env.clock, PAUSE_MS).then(app.requestHostH5Ticket)

  let first = await app.requestHostH5Ticket()
  // Only a network failure earns another ticket here. With the retry below, one link asks for at
  // most three tickets and makes at most two exchanges.
  if ('reason' in first && first.reason === 'network') first = await laterTicket()
  if ('reason' in first) return first
  return exchange(first.ticket)
    .catch(async () => {
      // If this second round throws as well, the last catch sorts the error.
      const second = await laterTicket()
      return 'reason' in second ? second : exchange(second.ticket)
    })
    .catch((error) => ({ reason: mayPass(error) ? 'network' : 'exchange_failed' }))
}

async function takeOver(
  { identity: { offline, storedParent }, vault, session }: LinkDeps,
  exchange: TeacherExchange,
  { current, mayLeave }: Attempt,
): Promise<LinkResult> {
  // The exchange worked, but the page may not be left now. 'network' counts as transient, so the
  // recovery starts or goes on and tries again later.
  if (!mayLeave()) return failed('network')
  if (offline.hasOfflineTrainingSession()) {
    await vault.closeTrainingStorage({ canClose: () => current() && mayLeave() })
    if (!current()) return failed('signed_out')
    // No second look at `mayLeave`: a teacher who stayed now would stay before a closed vault.
    offline.clearOfflineTrainingSession()
  }
  if (exchange.role === 'teacher') {
    await session.persistTeacherExchange(exchange, current)
    return { ok: true }
  }
  // Read before the line below stores the new parent; afterwards the comparison would always be of
  // the new one with itself.
  const before = storedParent()
  session.persistParentExchange(exchange)
  return { ok: true, sameParent: isSameOwner(before, storedParent()) }
}

function isFor(account: HostAccount | undefined, { role, schoolId, user, parent }: TeacherExchange): boolean {
  const person = role === 'teacher' ? user : parent
  return (
    account?.role === role && account.workspaceId === schoolId && account.accountId === textOf(person?.id)
  )
}

function mayPass(error: unknown): boolean {
  // An error without a status counts as 0 and so never as a server fault. A 503 may pass; a 401
  // may not, unless the error is marked retryable or its kind says network or timeout.
  const { kind, status = 0 } = errorInfo(error)
  return fieldsOf(error)['retryable'] === true || kind === 'network' || kind === 'timeout' || status >= 500
}
