import { computed, type ReadonlySignal, signal } from '@preact/signals'
import type { Clock, Stop } from '../../../kit/env/env.ts'
import { domainTab } from '../../routes/local-tabs.ts'
import { FIRST_ROUTE } from '../../routes/routes.ts'
import type { RouteHistory } from './history.ts'
import {
  cut,
  launched,
  newPage,
  type OpenPage,
  opened,
  type Pages,
  replaced,
  switched,
  topOf,
} from './page-stack.ts'

/** What a page hands to the platform's share menu. */
export interface PageShare {
  title: string
  route?: string
}

/** `from` names the part of the page that is being shared, where it is not the page as a whole. */
export type ShareAnswer = (from?: string) => PageShare

/**
 * Pages and address change at once; the promise is for the browser's history, which follows. Nothing here
 * saves anything: pages move through the page kit's navigation.
 */
export interface Router {
  readonly pages: ReadonlySignal<Pages>
  readonly top: ReadonlySignal<OpenPage>
  switchTab(route: string): Promise<void>
  /** On top of the present page. A tab page is switched to, and an address in the stack returned to. */
  open(route: string): Promise<void>
  replace(route: string): Promise<void>
  /** Ends every page, the tab pages too, and begins anew with this one. */
  relaunch(route: string): Promise<void>
  /** From a page that was opened by its address, to the tab that it belongs to. */
  back(): Promise<void>
  /** `decide` is handed each move that the browser makes by itself; one that it does not run is taken back. */
  guardBrowserMoves(decide: (move: () => Promise<void>) => Promise<unknown>): void
  /** Hears a relaunch while the old pages still stand. */
  beforeRelaunch(listener: () => void): Stop
  answerShare(page: OpenPage, answer: ShareAnswer): Stop
  /** What the shown page shares, if it says. */
  share(from?: string): PageShare | undefined
}

/** A browser forgets its oldest entries, and says nothing when it is sent back to one of them. */
const TRAVEL_MS = 1000

export function createRouter({
  history,
  clock,
}: {
  history: RouteHistory
  clock: Pick<Clock, 'after'>
}): Router {
  let lastKey = 0
  const pageAt = (route: string) => newPage(route, ++lastKey)
  const pages = signal(launched(pageAt(history.route())))
  const top = computed(() => topOf(pages.value))
  const relaunchListeners = new Set<() => void>()
  const shares = new Map<OpenPage, ShareAnswer>()
  let decide = (move: () => Promise<void>): Promise<unknown> => move()
  /** Numbers of the entry of the stack's bottom page, and of the entry that the browser is at. */
  let bottom = history.position() ?? 0
  let position = bottom
  let travel: { done: Promise<void>; arrive(): void } | undefined

  function show(next: Pages): Promise<void> {
    pages.value = next
    return bringHistoryInStep()
  }

  function bringHistoryInStep(): Promise<void> {
    const { stack } = pages.peek()
    const excess = position - (bottom + stack.length - 1)
    if (travel || excess > 0) {
      history.replace(top.peek().route, position)
      return (travel ?? travelBack(excess)).done
    }
    bottom = Math.min(bottom, position)
    const [here, ...ahead] = stack.slice(position - bottom)
    if (here) history.replace(here.route, position)
    for (const { route } of ahead) history.push(route, ++position)
    return Promise.resolve()
  }

  function travelBack(steps: number): NonNullable<typeof travel> {
    let arrive = () => {}
    const done = new Promise<void>((resolve) => {
      const stopWaiting = clock.after(TRAVEL_MS, () => {
        bottom += steps
        arrive()
      })
      arrive = () => {
        stopWaiting()
        travel = undefined
        resolve(bringHistoryInStep())
      }
    })
    travel = { done, arrive }
    history.go(-steps)
    return travel
  }

  async function followBrowser(): Promise<void> {
    const typed = history.position() === undefined
    position = history.position() ?? position + 1
    if (travel) return travel.arrive()
    const route = history.route()
    await decide(() => {
      const now = pages.peek()
      const depth = position - bottom
      if (!typed && now.stack[depth]) return show(cut(now, depth))
      const next = (depth === now.stack.length ? opened : switched)(now, pageAt(route))
      bottom = position - (next.stack.length - 1)
      return show(next)
    })
    await bringHistoryInStep()
  }

  history.onMove(() => void followBrowser())
  void bringHistoryInStep()

  return {
    pages,
    top,
    switchTab: (route) => show(switched(pages.peek(), pageAt(route))),
    open: (route) => show(opened(pages.peek(), pageAt(route))),
    replace: (route) => show(replaced(pages.peek(), pageAt(route))),
    relaunch(route) {
      for (const listener of relaunchListeners) listener()
      return show(launched(pageAt(route)))
    },
    back() {
      const now = pages.peek()
      if (now.stack.length > 1) return show(cut(now, now.stack.length - 2))
      return show(switched(now, pageAt(domainTab(top.peek().path) ?? FIRST_ROUTE)))
    },
    guardBrowserMoves(guard) {
      decide = guard
    },
    beforeRelaunch(listener) {
      relaunchListeners.add(listener)
      return () => void relaunchListeners.delete(listener)
    },
    answerShare(page, answer) {
      shares.set(page, answer)
      return () => void shares.delete(page)
    },
    share: (from) => shares.get(top.peek())?.(from),
  }
}
