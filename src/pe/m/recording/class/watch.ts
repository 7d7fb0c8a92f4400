import type { PageWorld, Stop } from '../../../../kit/env/env.ts'
import { ownerOfFormScope } from '../../hub/account/owner-scope.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import type { HubConfig } from '../../hub/records.ts'
import type { PageLife } from '../page-life.ts'
import { type ClassAddress, classText } from './roster.ts'

/** What a page does when the computer has sent another configuration. */
export interface ClassWatchers {
  /**
   * Each new configuration, whatever has changed in it: the place to look after the lesson. False: the page
   * has dealt with it.
   */
  read?(config: HubConfig): boolean
  /** Nothing is entered or under way: the page may open anew by itself. */
  untouched(): boolean
  /**
   * The work on the screen belongs to an earlier roster, or to another binding with the computer. It stays, and
   * nothing is added to it until the page is opened again.
   */
  stale(why: 'roster' | 'computer'): void
  /** Beside the roster, what else of the configuration the page is drawn from. */
  more?(config: HubConfig): unknown
}

interface Deps extends ConfigDeps {
  page: Pick<PageWorld, 'listen' | 'reload'>
  hub: Pick<MHub, 'accountGeneration' | 'submissionBinding'>
}

interface ConfigDeps {
  page: Pick<PageWorld, 'listen'>
  hub: Pick<MHub, 'accountGeneration'>
  life: PageLife
}

interface ReadConfig {
  config: HubConfig
  scope: string
  destination: string
  generation: number
}

/** Reads each configuration that the computer sends from now on. Other teachers and computers are not heard. */
export function followConfig({ page, hub, life }: ConfigDeps, read: (config: HubConfig) => void): Stop {
  const generation = hub.accountGeneration()
  return page.listen('pe-m-config', (detail) => {
    const news = detail as ReadConfig
    const ours =
      life.holds() &&
      news.config.ok === true &&
      !news.config.__local &&
      news.scope === ownerOfFormScope(life.binding.formScope) &&
      news.destination === life.binding.destination &&
      news.generation === generation
    if (ours) read(news.config)
  })
}

/** Follows what the computer tells of the class on the screen. Other classes are not heard. */
export function watchClass(
  { page, hub, life }: Deps,
  shown: ClassAddress,
  { read, untouched, stale, more }: ClassWatchers,
): Stop {
  const binding = JSON.stringify(life.binding)
  const first = classText(life.config, shown, more)

  return followConfig({ page, hub, life }, (config) => {
    if (read?.(config) === false) return
    if (JSON.stringify(hub.submissionBinding()) !== binding) return stale('computer')
    if (classText(config, shown, more) === first) return
    if (untouched()) page.reload()
    else stale('roster')
  })
}
