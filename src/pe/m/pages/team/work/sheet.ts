import type { ReadonlySignal } from '@preact/signals'
import type { Place } from '../opening/place.ts'
import type { Team } from '../opening/teams.ts'
import type { TeamWork } from './state.ts'

/** One team's work with its draft. */
export interface Sheet extends Place {
  /** The work as it stood on opening. */
  opened: TeamWork
  openedAt: number
  /** The events whose results can be sent. */
  events: readonly string[]
  /** What the teacher should know about the draft that was found. */
  notice: string
  work: ReadonlySignal<TeamWork>
  /** Why the last change was not kept. */
  trouble: ReadonlySignal<string>
  /** The draft's text as it is stored now. */
  stored(): string | null
  /** False: it could not be kept, and nothing has changed. */
  keep(next: TeamWork): boolean
  /** False: it is on the screen, but could not be kept. */
  show(next: TeamWork): boolean
  /** Goes on with the work for the team as it is now. Tells what the teacher should know of it; else empty. */
  carryOver(team: Team): string
}
