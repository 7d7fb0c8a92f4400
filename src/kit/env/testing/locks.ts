/*
 * Keeps one queue of claims per lock name, shared by the tabs. The claim at the front holds the
 * lock. When its work settles or its tab ends, it leaves the queue and the next claim begins.
 */
import type { Locks } from '../env.ts'
import type { Life } from './life.ts'
import type { Tasks } from './tasks.ts'

interface Claim {
  begin(lock: { name: string } | undefined): void
}

/** Named locks of all tabs; a tab that ends gives back what it held and stops waiting. */
export function createLockTable(tasks: Tasks): { forTab(life: Life): Locks } {
  const lines = new Map<string, Claim[]>()

  function leave(name: string, claim: Claim): void {
    const line = lines.get(name) ?? []
    const at = line.indexOf(claim)
    if (at < 0) return
    line.splice(at, 1)
    if (at === 0) line[0]?.begin({ name })
  }

  return {
    forTab(life) {
      const mine = new Map<Claim, string>()
      life.onEnd(() => {
        // Newest first, so that a tab's waiting claim is gone before its held one leaves;
        // otherwise the ending tab's own claim would begin next.
        for (const [claim, name] of [...mine].reverse()) leave(name, claim)
      })

      return {
        hold(name, { ifAvailable }, run) {
          life.check()
          return life.gate(
            new Promise((resolve, reject) => {
              const claim: Claim = {
                begin: (lock) =>
                  tasks.soon(() =>
                    life.deliver(() => {
                      const done = () => {
                        mine.delete(claim)
                        leave(name, claim)
                      }
                      // The async wrapper turns a throw in run into a rejection, so done still
                      // frees the lock.
                      const work = (async () => run(lock))()
                      work.finally(done).then(resolve, reject)
                    }),
                  ),
              }
              const line = lines.get(name) ?? []
              lines.set(name, line)
              // A refused claim never joins the queue, so its later leave finds nothing to remove.
              if (ifAvailable && line.length > 0) return claim.begin(undefined)
              line.push(claim)
              mine.set(claim, name)
              if (line.length === 1) claim.begin({ name })
            }),
          )
        },
      }
    },
  }
}
