import type { Env } from '../../../../kit/env/env.ts'
import type { HapticKind } from '../stopwatch/shared.ts'

/** A short buzz for every action that took effect: through the app where there is one, else by the page. */
export function createHaptic(
  { bridge, clock }: Pick<Env, 'bridge' | 'clock'>,
  vibrate: ((pattern: number | number[]) => unknown) | undefined,
): (kind: HapticKind) => void {
  let sent = 0
  return (kind) => {
    try {
      const app = bridge('peAccount')
      if (!app) return void vibrate?.(kind === 'stop' ? [30, 50, 30] : 30)
      sent++
      // Past the account channel: nothing waits for a reply, and the page's other listeners get any that comes.
      app.postMessage(
        JSON.stringify({ id: clock.now() * 1000 + (sent % 1000), method: 'haptic', params: { kind } }),
      )
    } catch {
      // Timing goes on without it.
    }
  }
}
