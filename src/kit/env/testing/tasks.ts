import { setImmediate as nextTurn } from 'node:timers'
import { TabDied } from './life.ts'

/** Turns without any work after which everything that could go on by itself has done so. */
const QUIET_TURNS = 4

/** Real time for work that answers by itself; whoever takes longer is waiting for the clock or for the test. */
const PATIENCE_MS = 3000

/** What happens by itself, without the clock being moved: events between tabs, replies, digests. */
export interface Tasks {
  /** Runs this after the present task. */
  soon(run: () => void): void
  /** `settle` waits for this work too. */
  watch<T>(work: Promise<T>): Promise<T>
  /** Ends when nothing more happens by itself. */
  settle(): Promise<void>
}

export function createTasks(): Tasks {
  const running = new Map<object, number>()

  function busy(): boolean {
    for (const [work, since] of running) if (performance.now() - since > PATIENCE_MS) running.delete(work)
    return running.size > 0
  }

  return {
    soon(run) {
      const task = {}
      running.set(task, performance.now())
      nextTurn(() => {
        running.delete(task)
        runApart(run)
      })
    },
    watch(work) {
      const task = {}
      running.set(task, performance.now())
      const done = () => void running.delete(task)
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
