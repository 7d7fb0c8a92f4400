import type { ReadonlySignal } from '@preact/signals'
import type { Tone } from '../../recording/messages.ts'
import type { Team } from './opening/teams.ts'
import type { Sheet } from './work/sheet.ts'
import type { Tab, TeamWork } from './work/state.ts'

export interface Outcome {
  tone: Tone
  text: string
}

/** Where a submission goes, as the teacher is told. */
export interface Destination {
  tone?: Tone
  lead: string
  text: string
  /** The way to what was sent. */
  link?: { href: string; label: string }
}

/** Earlier requests that nobody has confirmed. */
export interface Unconfirmed {
  text: string
  /** Sends the first of them again; missing when they cannot be read. */
  retry?: () => Promise<void>
}

/** Where the teams come from and where the work goes: the teacher's computer, or the cloud. */
export interface Channel {
  /** Follow the computer when they are read while drawing. */
  readonly teams: readonly Team[]
  /** The events that it takes. */
  events: readonly string[]
  /** Keeps its drafts apart from the other channel's. */
  draftTag: string
  /** Attendance belongs to a half of today, not to a chosen date and session. */
  byHalfDay: boolean
  /** Stands in the header in place of the computer's state. */
  state?: { text: string; tone?: 'ok' }
  words: { route: string; allPresent: string; noTeams: { title: string; message: string } }
  /** What the teacher should know on opening. */
  notice: string
  /** Follows the connection when it is read while drawing. */
  destination(tab: Tab): Destination
  /** Account and school are still those that the page was opened for. */
  isCurrent(): boolean
  /** The work with what follows from it on this channel. */
  settle(work: TeamWork, team: Team): TeamWork
  /** Why the shown tab cannot be sent; empty when it can. */
  refusal(sheet: Sheet): string
  /** Both take what was sent out of the work. When they fail, everything is still there. */
  sendAttendance(sheet: Sheet, sid: string): Promise<Outcome>
  sendResults(sheet: Sheet, sid: string): Promise<Outcome>
  unconfirmed?(sheet: Sheet): ReadonlySignal<Unconfirmed | undefined>
}
