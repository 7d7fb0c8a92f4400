interface WakeLock {
  readonly released: boolean
  release(): Promise<void>
}

/** Asks the system itself; missing where the page may not. */
export const requestWakeLock =
  typeof navigator === 'object' && 'wakeLock' in navigator
    ? () => navigator.wakeLock.request('screen')
    : undefined

/** Keeps the screen on while it is asked to, where the page may; the system takes that back with each hiding. */
export function createKeepAwake(request: (() => Promise<WakeLock>) | undefined): (awake: boolean) => void {
  let wanted = false
  let asking = false
  let lock: WakeLock | undefined

  async function ask(): Promise<void> {
    asking = true
    try {
      lock = await request?.()
    } catch {
      // A hidden page or a low battery: the next call asks again.
    }
    asking = false
    if (!wanted) letGo()
  }

  function letGo(): void {
    lock?.release().catch(() => {})
    lock = undefined
  }

  return (awake) => {
    wanted = awake
    if (!awake) letGo()
    else if (request && !asking && (!lock || lock.released)) void ask()
  }
}
