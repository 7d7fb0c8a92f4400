/*
 * Shows how the phone stands with the computer, and offers one button to send at once and one to
 * open the smart entry. Bar and hint take their words from the same view, so they follow the same
 * connection and queue. The time of the last transfer is written both by a sync started here and
 * by the hub's own events, which covers sending that nobody pressed for.
 */
import { useEffect, useState } from 'preact/hooks'
import { Notice } from '../../../../../kit/ui/status/notice.tsx'
import { pageLink } from '../../../score-entry/page-link.ts'
import { openSmartEntry } from '../../../score-entry/text/open.ts'
import type { Desk } from '../desk.ts'
import type { ItemProps } from '../item-test.ts'
import { smartEntryOptions } from '../single/smart-entry.ts'
import { lastSyncText, markLastSync, type SyncView, syncNow, syncView } from './sync.ts'

/** What waits for the computer, the way to send it now, and the way to dictate results. */
export function SyncBar({ item }: ItemProps) {
  const { desk } = item
  const { env, hub, life } = desk
  const [syncing, setSyncing] = useState(false)
  const { text, unpaired } = viewOf(desk)
  useEffect(
    () =>
      env.page.listen('pe-m-hub', (detail) => {
        // A missing n counts as 0, so such an event leaves the time alone, and so does one of
        // another kind. A sent event with n = 3 sets it.
        const { kind, n = 0 } = detail as { kind: string; n?: number }
        if (kind === 'sent' && n > 0) markLastSync({ env, life })
      }),
    [env, life],
  )

  // Without a paired computer the press leads to the connection page instead of sending. The
  // button is disabled while a transfer runs, so a second press cannot start another. syncNow
  // handles a failed transfer itself, so the button is freed after that too.
  const sync = async () => {
    if (!life.holds()) return
    if (unpaired) return env.page.open(pageLink('connection', { t: hub.navigationToken() }))
    setSyncing(true)
    await syncNow(desk)
    setSyncing(false)
  }
  const enterSmartly = () => {
    const options = smartEntryOptions(desk, item, item.groups)
    if (options) openSmartEntry(options)
  }
  return (
    <div class="m-row" id="syncbar">
      <span class="m-grow m-muted" id="sync-tx">
        {text}
      </span>
      <button type="button" class="m-link" id="sync-now" disabled={syncing} onClick={() => void sync()}>
        {unpaired ? '去连接电脑' : '立即同步'}
      </button>
      <button type="button" class="m-link" id="smart-start" onClick={enterSmartly}>
        智能录入
      </button>
    </div>
  )
}

/** How to reach the computer. It comes with the first record that waits, so it stands below the keys. */
export function SyncHint({ desk }: { desk: Desk }) {
  const { hint } = viewOf(desk)
  return (
    <div id="sync-hint" hidden={!hint}>
      <Notice tone="warn">{hint}</Notice>
    </div>
  )
}

function viewOf(desk: Desk): SyncView {
  const { hub, life, news } = desk
  // Read only to subscribe: when news changes, connection and queue are asked again. It stands
  // before the early return, so the subscription holds on that path as well.
  news.value
  if (!life.holds()) return { text: '', unpaired: false, hint: '' }
  return syncView(hub.connection().mode, hub.queueCount(), lastSyncText(desk))
}
