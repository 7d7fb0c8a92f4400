import type { Env } from '../../../../kit/env/env.ts'
import type { HubServices } from '../hub-services.ts'
import { later } from '../later.ts'
import type { MHub } from '../mhub-api.ts'
import { createAutoLoop } from './auto-loop.ts'
import { emptyList } from './empty-list.tsx'
import { createErrorCard } from './error-card.tsx'
import { createPress } from './long-press.ts'
import { createMountChrome } from './mount-chrome.ts'
import { createPageFrame } from './page-frame.tsx'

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
  const load = () => import('./late-chrome.ts')
  const late = later(
    async () => {
      const { createQueueBar, createSheet, createSnack } = await load()
      const snack = createSnack(page)
      return {
        paint: createQueueBar(env, page, hub).paint,
        sheet: createSheet(page),
        snack: async (...said: Parameters<MHub['snack']>) => snack(...said),
      }
    },
    'paint',
    'sheet',
    'snack',
  )
  return {
    startAuto: loop.start,
    probeOfflineConnection: loop.probe,
    shell: createPageFrame(env, hub),
    mountChrome: createMountChrome(env, page, hub, { loop, bar: late, load }),
    showState: (text, style) =>
      hub.pill.show(
        text,
        PILL_STYLES.find((known) => known === style),
      ),
    handleAuthError: createErrorCard(env),
    press: createPress(env.clock),
    snack: (...said) => void late.snack(...said).catch(() => undefined),
    sheet: (...asked) => late.sheet(...asked).catch(() => undefined),
    empty: emptyList,
  }
}
