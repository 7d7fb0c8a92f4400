/*
 * Keeps the page's `config` signal up to date in two ways. Timer ticks and visibility changes ask
 * the computer but drop the reply; news is taken from the `pe-m-config` event instead. A page
 * restored by the browser reads the quick copy and puts it in directly.
 */
import type { Signal } from '@preact/signals'
import type { Env } from '../../../../kit/env/env.ts'
import { fieldsOf } from '../../../../kit/plain-data.ts'
import { readHubConfig } from '../../hub/config/hub-config.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import type { HubConfig } from '../../hub/records.ts'
import { takeRosterReturn } from '../../recording/class/roster-return.ts'
import type { PageLife } from '../../recording/page-life.ts'

const REFRESH_MS = 30_000

interface Deps {
  hub: Pick<MHub, 'getConfig' | 'getConfigFast'>
  life: PageLife
  config: Signal<HubConfig>
  /** The computer has said what it holds, be it news or not. */
  heard(): void
}

/** Keeps `config` as the computer has it. The phone's own roster changes only while the page is away. */
export function keepFresh({ clock, page, session }: Env, { hub, life, config, heard }: Deps): void {
  const ask = async () => {
    if (!page.visible() || config.peek().__local) return
    await life.wait(Promise.resolve())
    await hub.getConfig()
  }
  // Turns async work into a plain handler and swallows its failure; the next tick or event simply
  // tries again.
  const quietly = (work: () => Promise<void>) => () => void work().catch(() => undefined)
  const reopen = quietly(async () => {
    takeRosterReturn(session)
    await life.wait(Promise.resolve())
    config.value = await life.wait(hub.getConfigFast())
  })

  clock.every(REFRESH_MS, quietly(ask))
  page.on('visibilitychange', quietly(ask))
  page.on('pageshow', ({ restored }) => restored && reopen())
  page.listen('pe-m-config', (detail) => {
    const fresh = readHubConfig(fieldsOf(detail)['config'])
    if (!fresh || config.peek().__local || !life.holds()) return
    // The signal is replaced only when something shown differs, which spares a redraw, yet `heard`
    // is called either way.
    if (shownText(fresh) !== shownText(config.peek())) config.value = fresh
    heard()
  })
}

/**
 * Order counts: the same students in another order make a different text and so pass as news.
 */
const shownText = ({ students, classes, avatars, avatarConflicts }: HubConfig) =>
  JSON.stringify([students, classes, avatars, avatarConflicts])
