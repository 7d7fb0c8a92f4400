import type { Env } from '../../../../kit/env/env.ts'
import type { HubServices } from '../hub-services.ts'
import type { AutoLoop } from './auto-loop.ts'
import type { QueueBar } from './queue-bar.tsx'

export type MountChrome = (options?: { autoSend?: boolean }) => void

type Deps = Pick<HubServices, 'flush' | 'refresh' | 'receipts' | 'bus'>

/** Brings a drawn page to life: what waits goes off, and the queue bar speaks up from now on. */
export function createMountChrome(
  env: Pick<Env, 'page'>,
  page: Document | undefined,
  hub: Deps,
  { loop, bar }: { loop: AutoLoop; bar: QueueBar },
): MountChrome {
  let mounted = false
  const paint = () => void bar.paint().catch(() => undefined)

  return ({ autoSend = true } = {}) => {
    if (autoSend) {
      loop.start()
      void hub.flush.flushQueue()
    }
    hub.refresh.refreshKnown().catch(() => undefined)
    if (mounted) return paint()
    mounted = true
    // The bar looks at every receipt: a page that is just opening has better things to do.
    void hub.receipts.load().then(() => {
      paint()
      env.page.listen('pe-m-hub', paint)
      hub.bus.on('scopeChanged', paint)
      hub.bus.on('sameTeacher', paint)
      hub.bus.on('withdrawn', paint)
    })
    keepStorage(page)
  }
}

/** Asks the system not to clear the records away when it runs short of space. Pages of a school network can't. */
function keepStorage(page: Document | undefined): void {
  const storage: StorageManager | undefined = page?.defaultView?.navigator.storage
  storage?.persist?.().catch(() => undefined)
}
