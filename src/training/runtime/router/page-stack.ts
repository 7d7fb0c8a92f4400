import { FIRST_ROUTE, isRoutePath, isTabPage, pathOf, type RoutePath } from '../../routes/routes.ts'

/** One life of a page. */
export interface OpenPage {
  readonly key: number
  readonly path: RoutePath
  /** Path and query, as they were when the page opened. */
  readonly route: string
  readonly query: URLSearchParams
}

export interface Pages {
  /** From the bottom up: one history entry each. The last one is shown. */
  readonly stack: readonly [OpenPage, ...OpenPage[]]
  /** Tab pages that have been visited: they stay alive outside the stack too. */
  readonly tabs: readonly OpenPage[]
}

/** No route, or an unknown one, gives the first page. */
export function newPage(wanted: string, key: number): OpenPage {
  const path = pathOf(wanted)
  if (!isRoutePath(path)) return newPage(FIRST_ROUTE, key)
  return { key, path, route: wanted, query: new URLSearchParams(wanted.slice(path.length)) }
}

export const topOf = ({ stack }: Pages): OpenPage => stack.at(-1) ?? stack[0]

/** Every page that is mounted, shown or not. */
export const alivePages = ({ stack, tabs }: Pages): OpenPage[] => [...new Set([...tabs, ...stack])]

export const launched = (page: OpenPage): Pages => ({
  stack: [page],
  tabs: isTabPage(page.path) ? [page] : [],
})

/** The page alone in the stack; a tab page in the life that it has already. */
export function switched({ tabs }: Pages, page: OpenPage): Pages {
  const known = tabs.find(({ path }) => path === page.path)
  if (known) return { stack: [known], tabs }
  return { stack: [page], tabs: [...tabs, ...launched(page).tabs] }
}

/** The stack up to and with the page at that depth. */
export const cut = ({ stack: [bottom, ...above], tabs }: Pages, depth: number): Pages => ({
  stack: [bottom, ...above.slice(0, depth)],
  tabs,
})

export function opened(pages: Pages, page: OpenPage): Pages {
  if (isTabPage(page.path)) return switched(pages, page)
  const depth = pages.stack.findIndex(({ route }) => route === page.route)
  return depth >= 0 ? cut(pages, depth) : { ...pages, stack: [...pages.stack, page] }
}

export function replaced(pages: Pages, page: OpenPage): Pages {
  if (pages.stack.length === 1) return switched(pages, page)
  return opened(cut(pages, pages.stack.length - 2), page)
}
