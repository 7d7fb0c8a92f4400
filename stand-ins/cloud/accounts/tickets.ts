import type { World } from '../ground/route.ts'
import { digestOf, newSecret } from '../ground/secrets.ts'
import { type Db, fleetingTable } from '../ground/store.ts'

const LIFE_MS = {
  /** From the password to the choice of a school. */
  login: 300_000,
  /** From the platform to a page that runs without a host. */
  platform: 300_000,
  /** From the phone app to one of its pages. */
  page: 90_000,
  /** From the platform's staff to a person who has lost their number. */
  recovery: 900_000,
}
type Kind = keyof typeof LIFE_MS

interface Ticket {
  /** The digest of the ticket. */
  id: string
  kind: Kind
  accountId: string
  /** The session that asked for it. */
  sessionId: string | null
  issuedAt: number
  spent: boolean
}

const tickets = fleetingTable<Ticket>('ticket')

export function issueTicket(
  { db, now }: World,
  kind: Kind,
  accountId: string,
  sessionId: string | null = null,
): { ticket: string; expiresAt: number } {
  const ticket = newSecret()
  db(tickets).put({ id: digestOf(ticket), kind, accountId, sessionId, issuedAt: now, spent: false })
  return { ticket, expiresAt: now + LIFE_MS[kind] }
}

/** Nothing for a ticket that is unknown, spent, too old or of another kind. */
export function liveTicket({ db, now }: World, kind: Kind, text: string): Ticket | undefined {
  const ticket = db(tickets).get(digestOf(text))
  return ticket?.kind === kind && !ticket.spent && now < ticket.issuedAt + LIFE_MS[kind] ? ticket : undefined
}

export function spendTicket(world: World, kind: Kind, text: string): Ticket | undefined {
  const ticket = liveTicket(world, kind, text)
  return ticket && world.db(tickets).put({ ...ticket, spent: true })
}

export function ticketsSince(db: Db, kind: Kind, accountId: string, since: number): number {
  return db(tickets).where((row) => row.kind === kind && row.accountId === accountId && row.issuedAt > since)
    .length
}

export function voidTickets(db: Db, accountId: string): void {
  db(tickets).removeWhere((ticket) => ticket.accountId === accountId)
}
