import type { Env, Stop } from '../../../../kit/env/env.ts'
import { fieldsOf } from '../../../../kit/plain-data.ts'
import { pageAddress, withoutFragment } from './pages.ts'

/** The session history of the page's tab, as far as a page may see and move it. */
export interface HistoryWorld {
  /** What the current entry carries. */
  state(): unknown
  /** Gives the state to the current entry, or to a new one after it. The address stays. */
  write(state: object, where: 'here' | 'next'): void
  length(): number
  /** The address of the entry before the current one, null without one; nothing where the browser keeps it to itself. */
  before(): string | null | undefined
  goBack(): void
  onMove(listener: () => void): Stop
  /** The page that the teacher came from. */
  referrer(): string
}

interface Step {
  id: string
  url: string
}

/** What a page leaves in its history entry. */
interface NavigationEntry extends Step {
  /** The entry that leads back. */
  previous: Step | null
  /** The panel of the home page that the entry stands for; empty on all other pages. */
  tab: string
}

/** Left by a page for the one that it opens. */
interface NavigationForward {
  id: string
  source: string
  target: string
  at: number
}

/** The pages that this tab went through, as each of them has noted it. */
export interface Trail {
  /** Notes in this page's entry where the teacher came from, if that is beyond doubt. */
  arrive(): void
  /** Notes that this page is about to open another one. */
  forward(address: string): void
  /** Whether the entry before this one is the page or tab that led here. */
  leadsBack(): boolean
  /** The panel that the current entry stands for. */
  tab(): string
  /** Makes the current entry stand for a panel; without `keepsWay` nothing leads back from it. */
  markTab(panel: string, keepsWay: boolean): void
  /** Adds an entry for the next panel. */
  pushTab(panel: string): void
}

const STATE_KEY = '__peMobileNav'
const FORWARD_KEY = 'pe-m-navigation-forward.v1'
const FORWARD_LIFE_MS = 10_000

type Deps = Pick<Env, 'clock' | 'page' | 'random' | 'session'>

export function createTrail({ clock, page, random, session }: Deps, history: HistoryWorld): Trail {
  const addressOf = (address: string) => pageAddress(address, page.address())
  const here = () => addressOf(page.address().href) ?? ''
  const current = () => readEntry(history.state())

  function mark(where: 'here' | 'next', tab: string, previous: Step | null): void {
    const id = clock.now().toString(36) + random.fraction().toString(36).slice(2)
    const entry: NavigationEntry = { id, url: here(), previous, tab }
    history.write({ ...Object(history.state()), [STATE_KEY]: entry }, where)
  }

  function takeForward(): NavigationForward | undefined {
    try {
      const text = session.get(FORWARD_KEY)
      session.remove(FORWARD_KEY)
      return readForward(JSON.parse(text ?? 'null'))
    } catch {
      return undefined
    }
  }

  function ledHere({ source, target, at }: NavigationForward): boolean {
    return clock.now() - at < FORWARD_LIFE_MS && target === here() && cameFrom(source)
  }

  function cameFrom(source: string): boolean {
    // Under an app's own scheme, as on an iPhone, no page is told where somebody came from.
    if (!/^https?:$/.test(page.address().protocol)) return true
    const referrer = addressOf(history.referrer())
    // Browsers leave the fragment out when they tell it.
    return referrer !== undefined && withoutFragment(source) === withoutFragment(referrer)
  }

  return {
    arrive() {
      const forward = takeForward()
      if (current()?.url === here()) return
      const previous = forward && ledHere(forward) ? { id: forward.id, url: forward.source } : null
      mark('here', '', previous)
    },
    forward(address) {
      const [entry, target] = [current(), addressOf(address)]
      if (!entry || !target || withoutFragment(target) === withoutFragment(here())) return
      const forward: NavigationForward = { id: entry.id, source: here(), target, at: clock.now() }
      try {
        session.set(FORWARD_KEY, JSON.stringify(forward))
      } catch {
        // The next page then leads back by its own link.
      }
    },
    leadsBack() {
      const previous = current()?.previous
      if (!previous || addressOf(previous.url) === undefined) return false
      const before = history.before()
      if (before === undefined) return history.length() > 1
      return before !== null && addressOf(before) === previous.url
    },
    tab: () => current()?.tab ?? '',
    markTab: (panel, keepsWay) => mark('here', panel, (keepsWay && current()?.previous) || null),
    pushTab(panel) {
      const entry = current()
      mark('next', panel, entry ? { id: entry.id, url: entry.url } : null)
    },
  }
}

function readEntry(state: unknown): NavigationEntry | undefined {
  const { id, url, previous, tab } = fieldsOf(fieldsOf(state)[STATE_KEY])
  if (typeof id !== 'string' || typeof url !== 'string') return undefined
  return { id, url, previous: readStep(previous), tab: typeof tab === 'string' ? tab : '' }
}

function readStep(value: unknown): Step | null {
  const { id, url } = fieldsOf(value)
  return typeof id === 'string' && id && typeof url === 'string' ? { id, url } : null
}

function readForward(value: unknown): NavigationForward | undefined {
  const { id, source, target, at } = fieldsOf(value)
  const readable =
    typeof id === 'string' &&
    typeof source === 'string' &&
    typeof target === 'string' &&
    typeof at === 'number'
  return readable ? { id, source, target, at } : undefined
}
