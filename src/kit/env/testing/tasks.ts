import { setImmediate as nextTurn } from 'node:timers'
import { TabDied } from './life.ts'

/** Turns without any work after which everything that could go on by itself has done so. */
const QUIET_TURNS = 4

/** What happens by itself, without the clock being moved: events between tabs, replies, digests. */
export interface Tasks {
  /** Runs this after the present task. */
  soon(run: () => void): void
  /** `settle` waits for this work too, for at most so long in real time. */
  watch<T>(work: Promise<T>, patienceMs?: number): Promise<T>
  /** Ends when nothing more happens by itself. */
  settle(): Promise<void>
}

export function createTasks(): Tasks {
  /** Each with the moment from which nobody waits for it any more. */
  const running = new Map<object, number>()

  function busy(): boolean {
    for (const [task, until] of running) if (performance.now() > until) running.delete(task)
    return running.size > 0
  }

  function begin(patienceMs = Number.POSITIVE_INFINITY): () => void {
    const task = {}
    running.set(task, performance.now() + patienceMs)
    return () => void running.delete(task)
  }

  return {
    soon(run) {
      const done = begin()
      nextTurn(() => {
        done()
        runApart(run)
      })
    },
    watch(work, patienceMs) {
      const done = begin(patienceMs)
      work.then(done, done)
      return work
    },
    async settle() {
      for (let quiet = 0; quiet < QUIET_TURNS; quiet = busy() ? 0 : quiet + 1) {
        await new Promise<void>((resolve) => nextTurn(resolve))
      }
    },
  }
}

/** As in a page, a listener's fault harms nobody else; the test run still fails on it. */
export function runApart(run: () => void): void {
  try {
    run()
  } catch (error) {
    if (error instanceof TabDied) return
    nextTurn(() => {
      throw error
    })
  }
}
