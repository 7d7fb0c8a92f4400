import type { SubEvent } from '../../../catalogue/sub-events.ts'
import type { Current } from '../../../identity/people.ts'
import type { PageServices } from '../../../page-kit/services.ts'
import type { BatchServices } from '../batch-road.ts'

export type EntryServices = BatchServices &
  Pick<PageServices, 'env' | 'identity' | 'navigation' | 'outbox' | 'teamsApi' | 'createScoreAttempts'>

/** For whom and what scores are entered. Each place has a draft of its own; for another place all is made anew. */
export interface EntryPlace {
  userId: string
  schoolId: string
  teamId: string | null
  teamOnly: boolean
  date: string
  /** The event, such as `sprint`, under which the item was chosen. */
  group: string
  item: SubEvent
  /** The page still works for this coach on this place. */
  current: Current
  /** No other page covers it. */
  shown: Current
}
