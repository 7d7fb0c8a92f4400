import { type ReadonlySignal, signal } from '@preact/signals'
import type { PageWorld, Stop } from '../../../kit/env/env.ts'
import type { MHub } from '../hub/mhub-api.ts'
import type { Connection } from '../hub/records.ts'

/** How the phone stands with the computer, for whatever draws it. */
export interface HubState {
  connection: ReadonlySignal<Connection>
  /** Records that still wait to be sent. */
  queueCount: ReadonlySignal<number>
  stop: Stop
}

/** Follows the hub of this page until it is stopped. */
export function followHub(
  page: Pick<PageWorld, 'listen'>,
  hub: Pick<MHub, 'connection' | 'queueCount'>,
): HubState {
  const connection = signal(hub.connection())
  const queueCount = signal(hub.queueCount())
  const stop = page.listen('pe-m-hub', (detail) => {
    const now = hub.connection()
    const { mode, label } = connection.peek()
    // The hub tells its state again and again: what has not changed is not drawn anew.
    if (now.mode !== mode || now.label !== label) connection.value = now
    queueCount.value = Number((detail as { queue?: unknown } | undefined)?.queue) || 0
  })
  return { connection, queueCount, stop }
}
