import { accountChannel, type ChannelEnv } from './channel.ts'

/** `signed out`: the app has no usable account. `ended`: its sign-in is over. `failed` may pass. */
export type TicketResult = { ticket: string } | { failure: 'signed out' | 'ended' | 'failed' }

const WAIT_MS = 12_000
const TICKET = /^[\w.-]{1,8192}$/

/** Asks the app for a short ticket, which the page exchanges for a cloud session: no token crosses the bridge. */
export async function askForTicket(env: ChannelEnv): Promise<TicketResult> {
  const reply = await accountChannel(env).ask({ method: 'h5Ticket', waitMs: WAIT_MS, endsWithBridge: true })
  if (typeof reply === 'string') return { failure: 'failed' }
  const { ok, ticket, expiresAt, errorCode } = reply
  const alive = typeof expiresAt === 'number' && expiresAt > env.clock.now()
  if (ok === true && alive && isTicket(ticket)) return { ticket }
  if (errorCode === 'SIGNED_OUT' || errorCode === 'ACCOUNT_REJECTED') return { failure: 'signed out' }
  return { failure: errorCode === 'SESSION_EXPIRED' || errorCode === 'SESSION_REVOKED' ? 'ended' : 'failed' }
}

export function isTicket(value: unknown): value is string {
  return typeof value === 'string' && TICKET.test(value)
}
