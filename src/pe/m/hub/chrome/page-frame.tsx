import type { Env } from '../../../../kit/env/env.ts'
import { PageHeader, StatePill } from '../../../../kit/ui/layout/page-header.tsx'
import { markup } from '../../../../kit/ui/markup.ts'
import type { HubServices } from '../hub-services.ts'
import { QueueBarPlace } from './queue-bar.tsx'

const TAB_LABELS = { class: '课堂', training: '训练', me: '我的', home: '工作台' } as const

type BackTab = keyof typeof TAB_LABELS

/** The tab of the home page that each page returns to; all others return to `me`. */
const BACK_TABS: Readonly<Record<string, BackTab>> = {
  fitness: 'class',
  rollcall: 'class',
  entrance: 'class',
  final: 'class',
  points: 'class',
  classroom: 'class',
  roster: 'class',
  queue: 'class',
  class: 'class',
  team: 'training',
  training: 'training',
  quick: 'me',
  listen: 'home',
  todo: 'home',
  snap: 'home',
}

/** Characters that a title must not begin with: spaces, emoji, arrows and other signs. */
const ORNAMENT = /^(?:\s|[\u{1F000}-\u{1FAFF}]|[\u2190-\u2BFF]|\uFE0F|\u200D)+/u

type Deps = Pick<HubServices, 'pairs'>

/** Header, state pill and queue bar around a page's own markup. */
export function createPageFrame(env: Pick<Env, 'page'>, hub: Deps) {
  return (active: string, title: string, bodyHtml: string): string => {
    const back = backLink(active, env.page.address(), hub.pairs.navigationToken())
    const header = markup(
      <PageHeader title={plainTitle(title)} back={back}>
        <StatePill id="m-state">连接中</StatePill>
      </PageHeader>,
    )
    return `${header}<main class="m-main">${markup(<QueueBarPlace />)}${bodyHtml}</main>`
  }
}

export function plainTitle(title: string): string {
  return title.replace(ORNAMENT, '')
}

/** The way back to the home page's tab; pages of a class lead back to their class. */
export function backLink(active: string, address: URL, token: string): { href: string; label: string } {
  const tab = Object.hasOwn(BACK_TABS, active) ? (BACK_TABS[active] ?? 'me') : 'me'
  const parameters = [['tab', tab]]
  for (const name of tab === 'class' ? ['c', 'cid'] : []) {
    const value = address.searchParams.get(name)
    if (value !== null) parameters.push([name, value])
  }
  if (token) parameters.push(['t', token])
  const query = parameters.map(([name, value = '']) => `${name}=${encodeURIComponent(value)}`).join('&')
  return { href: `./index.html?${query}`, label: `返回${TAB_LABELS[tab]}` }
}
