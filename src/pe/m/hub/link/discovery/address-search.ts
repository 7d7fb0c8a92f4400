import type { Clock } from '../../../../../kit/env/env.ts'
import type { DiscoverySettings } from '../../mhub-api.ts'

const SHORTEST_PROBE_MS = 50

export interface SearchSteps {
  /** The cheap question, without the token. */
  probe(origin: string, timeoutMs: number): Promise<boolean>
  /** The whole proof, for a candidate that passed the probe. */
  prove(origin: string): Promise<boolean>
  /** Whether what the search began for still holds; waits while that can't be told. */
  goesOn(): Promise<boolean>
}

/** Tries the candidates side by side until one has proven itself, or the time is up. */
export function searchAddresses(
  clock: Pick<Clock, 'now' | 'after'>,
  candidates: readonly string[],
  { concurrency, probeTimeoutMs }: DiscoverySettings,
  deadline: number,
  steps: SearchSteps,
): Promise<string | undefined> {
  return new Promise((resolve) => {
    let next = 0
    let inFlight = 0
    let over = false
    const end = (origin?: string) => {
      over = true
      backstop()
      resolve(origin)
    }
    const backstop = clock.after(Math.max(0, deadline - clock.now()), end)

    const examine = async (origin: string) => {
      const left = deadline - clock.now()
      const passed = await steps.probe(origin, Math.max(SHORTEST_PROBE_MS, Math.min(probeTimeoutMs, left)))
      const proven = passed && !over && (await steps.goesOn()) && (await steps.prove(origin))
      if (proven && !over) end(origin)
    }
    const pump = async () => {
      const goesOn = over || (await steps.goesOn())
      if (over) return
      if (!goesOn) return end()
      while (inFlight < concurrency && next < candidates.length && clock.now() < deadline) {
        const origin = candidates[next++]
        if (origin === undefined) break
        inFlight += 1
        void examine(origin)
          .catch(() => undefined)
          .then(() => {
            inFlight -= 1
            return pump()
          })
      }
      if (inFlight === 0) end()
    }
    void pump()
  })
}
