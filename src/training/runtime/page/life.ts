import { createContext } from 'preact'
import { useContext, useEffect, useLayoutEffect, useRef } from 'preact/hooks'
import type { Stop } from '../../../kit/env/env.ts'
import type { OpenPage } from '../router/page-stack.ts'
import type { ShareAnswer } from '../router/router.ts'

/** `page`: another page came or went. `glance`: another app, a picker or a share sheet did, which ends nothing. */
export type Cause = 'page' | 'glance'

type Happening = 'show' | 'hide' | 'pull'
type Listener = (cause: Cause) => unknown

/** What happens to one open page. The outlet tells; the hooks below hear. */
export interface PageLife {
  readonly page: OpenPage
  shown(): boolean
  on(happening: Happening, listener: Listener): Stop
  /** Ends when all that the listeners began has. */
  tell(happening: Happening, cause?: Cause): Promise<unknown>
  answerShare(answer: ShareAnswer): Stop
}

export function createPageLife(base: Pick<PageLife, 'page' | 'shown' | 'answerShare'>): PageLife {
  const listeners = { show: new Set<Listener>(), hide: new Set<Listener>(), pull: new Set<Listener>() }
  return {
    ...base,
    on(happening, listener) {
      listeners[happening].add(listener)
      return () => void listeners[happening].delete(listener)
    },
    tell: (happening, cause = 'page') =>
      Promise.allSettled([...listeners[happening]].map((listener) => listener(cause))),
  }
}

/** Missing around the desk, whose views are never covered and never pulled. */
export const PageLifeContext = createContext<PageLife | undefined>(undefined)

/** The query that the page was opened with; it stays while the page is covered. */
export const useRouteQuery = (): URLSearchParams =>
  useContext(PageLifeContext)?.page.query ?? new URLSearchParams()

/** Hears the first showing and every later one. */
export function usePageShow(listener: (cause: Cause | 'first') => void): void {
  const life = useContext(PageLifeContext)
  useLaterShow(listener)
  useEffect(() => {
    if (life?.shown() ?? true) listener('first')
  }, [])
}

export const useLaterShow = (listener: Listener): void => useHappening('show', listener)

/** A page that is taken down is not hidden first: that is the end of its effects. */
export const usePageHide = (listener: Listener): void => useHappening('hide', listener)

/** On the routes that have it. The sign stays until the listener's promise has settled. */
export const usePullDown = (listener: () => unknown): void => useHappening('pull', listener)

export function usePageShare(answer: ShareAnswer): void {
  const life = useContext(PageLifeContext)
  const latest = useNewest(answer)
  useLayoutEffect(() => life?.answerShare((from) => latest.current(from)), [life, latest])
}

function useHappening(happening: Happening, listener: Listener): void {
  const life = useContext(PageLifeContext)
  const latest = useNewest(listener)
  useLayoutEffect(() => life?.on(happening, (cause) => latest.current(cause)), [life, happening, latest])
}

/** What the last drawing handed in, for callbacks that outlive a drawing. */
export function useNewest<T>(value: T): { readonly current: T } {
  const newest = useRef(value)
  newest.current = value
  return newest
}
