import { type ReadonlySignal, signal } from '@preact/signals'
import type { Env, Stop } from '../../../../../kit/env/env.ts'
import { TAB_KEY } from '../../../shell/home-tabs.ts'
import type { Navigation } from '../../../shell/navigation/navigation.ts'
import type { HomeContext, HomePanel } from '../context.ts'
import type { TabScroll } from './tab-scroll.ts'

const TRAINING_RETURN_KEY = 'pe-m-training-return-tab'
const TRAINING_APP = '/training/index.html#/pages/training/index'

/** Every name that addresses, buttons and kept places have for a panel. */
const PANELS: Readonly<Record<string, HomePanel>> = {
  workbench: 'home',
  home: 'home',
  class: 'register',
  register: 'register',
  classroom: 'class',
  training: 'training',
  records: 'records',
  tools: 'tools',
  me: 'me',
}

/** The panel that a name stands for; the workbench for names that nobody knows. */
function panelOf(tab: string): HomePanel {
  return (Object.hasOwn(PANELS, tab) && PANELS[tab]) || 'home'
}

/** The name that leads back to a panel: `class` would lead to another one. */
export const tabOf = (panel: HomePanel): string => (panel === 'class' ? 'classroom' : panel)

/** The panel that a visit opens with: what the address asks for, else where the teacher was last. */
export function firstPanel(query: URLSearchParams, kept: string | null): HomePanel {
  const asked = query.get('tab') ?? ''
  return panelOf(Object.hasOwn(PANELS, asked) ? asked : (kept ?? ''))
}

export interface HomeTabs extends Pick<HomeContext, 'setTab' | 'onTab'> {
  panel: ReadonlySignal<HomePanel>
  /** Shows the panel that this visit opens with. */
  open(): void
  stop: Stop
}

interface Deps {
  env: Pick<Env, 'page' | 'session'>
  nav: Navigation | undefined
  scroll: Pick<TabScroll, 'leave' | 'arrive'>
  /** The app has training pages of its own, which take the place of the panel. */
  trainingApp: boolean
}

export function createTabs({ env, nav, scroll, trainingApp }: Deps): HomeTabs {
  const panel = signal<HomePanel>('home')
  const listeners = new Set<(panel: HomePanel, fromHistory: boolean) => void>()

  /** The training pages have the same bar at their foot; what was tapped there counts once. */
  function takeReturn(): string {
    const tab = env.session.get(TRAINING_RETURN_KEY) ?? ''
    if (tab) env.session.remove(TRAINING_RETURN_KEY)
    return ['home', 'class', 'records', 'me'].includes(tab) ? tab : ''
  }

  function show(tab: string, fromHistory = false): void {
    const next = panelOf(tab)
    if (next === 'training' && trainingApp) {
      nav?.forward(TRAINING_APP)
      env.page.open(TRAINING_APP)
      return
    }
    if (!fromHistory) nav?.tab(tabOf(next))
    scroll.leave(panel.peek())
    panel.value = next
    scroll.arrive(next)
    keep(next)
    for (const listener of listeners) listener(next, fromHistory)
  }

  function keep(next: HomePanel): void {
    try {
      env.session.set(TAB_KEY, tabOf(next))
    } catch {
      // The next visit then opens with the workbench.
    }
  }

  const stopReturn = env.page.on('pageshow', ({ restored }) => {
    const tab = restored && takeReturn()
    if (tab) show(tab)
  })

  return {
    panel,
    setTab: (tab) => show(tab),
    onTab(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    open() {
      const returned = takeReturn()
      const address = env.page.address()
      const first = returned ? panelOf(returned) : firstPanel(address.searchParams, env.session.get(TAB_KEY))
      const leaves = first === 'training' && trainingApp
      if (leaves && address.searchParams.has('tab')) {
        // Whoever comes back from there wants the workbench, not to be sent there again.
        address.searchParams.delete('tab')
        env.page.rewriteAddress(address.href)
      }
      if (nav) nav.home(show, leaves ? 'home' : tabOf(first))
      else show(leaves ? 'home' : tabOf(first), true)
      if (leaves || (returned && panel.peek() !== first)) show(tabOf(first))
    },
    stop: stopReturn,
  }
}
