import type { Clock } from '../../../kit/env/env.ts'
import { pause } from '../../../kit/time/pause.ts'
import type { PageLife } from './page-life.ts'

/** Reading all drafts at once would hold up whoever is typing. */
const REST_MS = 50

/** Gives one thing after the other, with a rest before each, for as long as the page may record. */
export async function* oneByOne<T>(
  clock: Pick<Clock, 'after'>,
  life: Pick<PageLife, 'holds'>,
  things: Iterable<T>,
): AsyncGenerator<T> {
  for (const thing of things) {
    await pause(clock, REST_MS)
    if (!life.holds()) return
    yield thing
  }
}
