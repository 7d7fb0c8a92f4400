/*
 * Puts together the screen functions that pages call, by giving separate factories one
 * environment, one document and one set of services. The send loop and the queue bar are made
 * first, because mounting needs both. `startAuto` and mounting use the same loop and so share its
 * started flag: whichever comes first sets the timer, and the other adds no second one.
 */
import type { Env } from '../../../../kit/env/env.ts'
import type { HubServices } from '../hub-services.ts'
import type { MHub } from '../mhub-api.ts'
import { createAutoLoop } from './auto-loop.ts'
import { createSheet } from './bottom-sheet.tsx'
import { emptyList } from './empty-list.tsx'
import { createErrorCard } from './error-card.tsx'
import { createPress } from './long-press.ts'
import { createMountChrome } from './mount-chrome.ts'
import { createPageFrame } from './page-frame.tsx'
import { createQueueBar } from './queue-bar.tsx'
import { createSnack } from './snack-bar.tsx'

export type HubChrome = Pick<
  MHub,
  | 'startAuto'
  | 'probeOfflineConnection'
  | 'shell'
  | 'mountChrome'
  | 'showState'
  | 'handleAuthError'
  | 'press'
  | 'snack'
  | 'sheet'
  | 'empty'
>

const PILL_STYLES = ['ok', 'warn', 'bad', ''] as const

/** What every page has in common on the screen. Without a document it does nothing, and does no harm. */
export function createChrome(env: Env, page: Document | undefined, hub: HubServices): HubChrome {
  const loop = createAutoLoop(env, hub)
  const bar = createQueueBar(env, page, hub)
  return {
    startAuto: loop.start,
    probeOfflineConnection: loop.probe,
    shell: createPageFrame(env, hub),
    mountChrome: createMountChrome(env, page, hub, { loop, bar }),
    // A style that is not in the list reaches the pill as undefined. The empty string is in the
    // list, so it is passed on as it is.
    showState: (text, style) =>
      hub.pill.show(
        text,
        PILL_STYLES.find((known) => known === style),
      ),
    handleAuthError: createErrorCard(env),
    press: createPress(env.clock),
    snack: createSnack(page),
    sheet: createSheet(page),
    empty: emptyList,
  }
}
