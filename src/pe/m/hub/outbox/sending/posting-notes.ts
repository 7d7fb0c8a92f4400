import type { Env } from '../../../../../kit/env/env.ts'
import type { HubServices } from '../../hub-services.ts'
import type { OutboxStore } from '../services.ts'

/** Records whose post has begun and whose outcome is not known yet, each with the time. */
export const POSTING_KEY = 'pe-m-queue-posting.v1'

/** No request takes longer, even if the page that sent it is gone. */
const LONGEST_POST_MS = 60_000

type Notes = Readonly<Record<string, number>>

/** `open` tells which numbers still matter; the others are forgotten with the next note. */
export function createPostingNotes(
  env: Pick<Env, 'local' | 'clock'>,
  hub: Pick<HubServices, 'room'>,
  open: (qid: string) => boolean,
): { begin(qids: readonly string[]): void; state: OutboxStore['posted'] } {
  /** On a phone without any room left this page at least knows. */
  let own: Notes = {}
  const read = (): Notes => {
    try {
      return { ...(JSON.parse(env.local.get(POSTING_KEY) ?? '{}') as Notes | null), ...own }
    } catch {
      return own
    }
  }
  return {
    begin(qids) {
      const now = env.clock.now()
      const notes = Object.entries(read()).filter(([qid]) => open(qid))
      own = Object.fromEntries([...notes, ...qids.map((qid) => [qid, now])])
      try {
        hub.room.writeWithReserve(() => env.local.set(POSTING_KEY, JSON.stringify(own)))
        own = {}
      } catch {
        // Sending goes on: it is what frees the room.
      }
    },
    state(qid) {
      const at = open(qid) ? read()[qid] : undefined
      if (at === undefined) return 'no'
      const age = env.clock.now() - at
      return age >= 0 && age < LONGEST_POST_MS ? 'leaving' : 'maybe'
    },
  }
}
