/*
 * Signs a device in without a password, by a short code that somebody confirms elsewhere. Start
 * gives the device a secret verifier and the code, confirmLink records who confirmed, and exchange
 * turns the verifier into a session, once. No step stores a status: statusOf derives it from the
 * row and the clock, so nothing has to mark a link as expired.
 */
import * as v from 'valibot'
import { LINK_CODE_SIGNS } from '../../../src/kit/account/snapshot.ts'
import type { OwnerIds } from '../../../src/pe/m/hub/records.ts'
import { Refusal } from '../../common/refusal.ts'
import { anyone, type Family, found, route, type World } from '../ground/route.ts'
import { digestOf, newCode, newSecret } from '../ground/secrets.ts'
import { fleetingTable } from '../ground/store.ts'
import { role } from './fields.ts'
import { signedIn } from './guards.ts'
import { endSession, liveAccount, openSession } from './sessions.ts'
import { type Role, requireMembership } from './tables.ts'

export interface Link {
  /** The digest of the verifier, which only the device that began the link knows. */
  id: string
  /**
   * Enough to confirm the link but not to exchange it, which takes the verifier.
   */
  code: string
  role: Role
  expiresAt: number
  /**
   * The account and school that the device's session will be opened for.
   */
  confirmedBy: OwnerIds | null
  consumed: boolean
}

const links = fleetingTable<Link>('link')

/**
 * Ten minutes from the start; confirming a link does not extend them.
 */
const LIFE_MS = 600_000

const byVerifier = v.strictObject({ verifier: v.string() })

/** A device shows a code, somebody who is signed in elsewhere confirms it, and the device gets a session. */
export const linkFamily: Family = {
  name: 'links',
  routes: [
    route('POST /app-link/start', { who: anyone, body: v.strictObject({ role }) }, ({ db, now, body }) => {
      // The verifier leaves in the reply alone, as the table gets only its digest.
      const [verifier, code, expiresAt] = [newSecret(), newCode(LINK_CODE_SIGNS, 6), now + LIFE_MS]
      db(links).put({
        id: digestOf(verifier),
        code,
        role: body.role,
        expiresAt,
        confirmedBy: null,
        consumed: false,
      })
      return { data: { verifier, code, expiresAt } }
    }),

    route('POST /app-link/status', { who: anyone, body: byVerifier }, ({ db, now, body }) => ({
      data: { status: statusOf(db(links).get(digestOf(body.verifier)), now) },
    })),

    route('POST /app-link/exchange', { who: anyone, body: byVerifier }, (call) => {
      const link = call.db(links).get(digestOf(call.body.verifier))
      // The approved status already implies confirmedBy; testing it here also narrows its type for
      // the lines below.
      if (!link?.confirmedBy || statusOf(link, call.now) !== 'approved') {
        throw new Refusal(410, 'LINK_NOT_AVAILABLE', '关联码未确认或已失效')
      }
      // With this mark a second exchange by the same verifier is refused.
      call.db(links).put({ ...link, consumed: true })
      return { data: openSession(call, link.confirmedBy.accountId, link.confirmedBy.workspaceId) }
    }),

    route('POST /app-link/logout', { who: signedIn }, ({ db, session }) => {
      endSession(db, session.id)
      return {}
    }),
  ],
}

export function waitingLinks({ db, now }: World): Link[] {
  return db(links).where((link) => statusOf(link, now) === 'pending')
}

/**
 * Only waiting links are searched, so a code that has expired or was already confirmed counts as
 * not found. Role and membership are checked before the ids are stored, because exchange opens the
 * session with exactly these ids.
 */
export function confirmLink(world: World, code: string, { accountId, workspaceId }: OwnerIds): void {
  const { db } = world
  const link = found(
    waitingLinks(world).find((waiting) => waiting.code === code),
    '关联码已失效',
  )
  if (liveAccount(db, accountId).role !== link.role)
    throw new Refusal(403, 'FORBIDDEN', '关联码属于另一种身份')
  requireMembership(db, accountId, workspaceId)
  db(links).put({ ...link, confirmedBy: { accountId, workspaceId } })
}

/**
 * The order of the tests matters. A used link reads as consumed even when its time is over, while
 * a confirmed one that was not exchanged in time reads as expired. An unknown verifier also gives
 * expired, and so does the very moment of expiresAt.
 */
function statusOf(link: Link | undefined, now: number): 'pending' | 'approved' | 'consumed' | 'expired' {
  if (link?.consumed) return 'consumed'
  if (!link || link.expiresAt <= now) return 'expired'
  return link.confirmedBy ? 'approved' : 'pending'
}
