import type { Stop } from '../../../kit/env/env.ts'

/** The browser's history, as far as the router needs it. Its entries are numbered by whoever writes them. */
export interface RouteHistory {
  /** What stands behind the `#`. */
  route(): string
  /** The present entry's number; none for an entry that the router has not written. */
  position(): number | undefined
  push(route: string, position: number): void
  replace(route: string, position: number): void
  /** The move comes later, and is heard like any other. */
  go(steps: number): void
  onMove(listener: () => void): Stop
}

export const browserHistory = (): RouteHistory => ({
  route: () => location.hash.slice(1),
  position() {
    const position: unknown = history.state?.trainingPosition
    return typeof position === 'number' ? position : undefined
  },
  push: (route, trainingPosition) => history.pushState({ trainingPosition }, '', `#${route}`),
  replace: (route, trainingPosition) => history.replaceState({ trainingPosition }, '', `#${route}`),
  go: (steps) => history.go(steps),
  onMove(listener) {
    // Covered pages share the window's scrolling, so the browser would put the wrong one in its place.
    history.scrollRestoration = 'manual'
    addEventListener('popstate', listener)
    return () => removeEventListener('popstate', listener)
  },
})
