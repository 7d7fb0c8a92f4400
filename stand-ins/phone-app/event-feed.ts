import type { AppEvent } from './app-events.ts'

/** A page asks again at least this often, so that no connection hangs when a page has gone. */
const PATIENCE_MS = 20_000

/** Everything that has happened in the app, in order, for pages that ask for what they have not seen. */
export interface EventFeed {
  count(): number
  push(event: AppEvent): void
  /** What follows the first `seen` events; waits a while for the next one when there is none. */
  after(seen: number): Promise<AppEvent[]>
  close(): void
}

export function createEventFeed(): EventFeed {
  const happened: AppEvent[] = []
  const waiting = new Set<() => void>()

  const wake = (): void => {
    for (const go of waiting) go()
  }

  return {
    count: () => happened.length,
    push(event) {
      happened.push(event)
      wake()
    },
    async after(seen) {
      if (happened.length <= seen) {
        await new Promise<void>((resolve) => {
          const timer = setTimeout(() => go(), PATIENCE_MS)
          const go = (): void => {
            clearTimeout(timer)
            waiting.delete(go)
            resolve()
          }
          waiting.add(go)
        })
      }
      return happened.slice(seen)
    },
    close: wake,
  }
}
