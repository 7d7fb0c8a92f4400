import { oneByOne } from '../../../recording/one-by-one.ts'
import type { Desk } from '../desk.ts'
import { hasRows } from './work.ts'

/**
 * Looks through the drafts that are not on the screen: what has its number is handed over, and those of earlier days
 * that hold no work go. Today's still hold the groups and lanes of a lesson. Marks always stay.
 */
export async function tidyDrafts(
  { env, hub, life, shelf, send }: Desk,
  isOnScreen: (id: string) => boolean,
): Promise<void> {
  for await (const id of oneByOne(env.clock, life, shelf.ids)) {
    if (shelf.peek(id)?.outgoing.length) await send(id)
    const work = shelf.peek(id)
    const isOver = work && !hasRows(work) && work.outgoing.length === 0 && work.day < hub.localDate()
    if (isOver && !isOnScreen(id) && life.holds()) shelf.remove(id)
  }
}
