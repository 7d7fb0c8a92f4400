/** The one page that works on an offline timing session. */
export const OFFLINE_ROUTE = '/packages/stopwatch/index'

export const PARENT_HOME = '/packages/parent/index'

/** A parent's own pages; the approvals are a coach's. */
export const isFamilyRoute = (route: string): boolean => /^\/packages\/parent(?!\/approvals)\//.test(route)

/** Where a parent can stay; every other route asks for a coach. */
export const isParentRoute = (route: string): boolean =>
  isFamilyRoute(route) || /^\/packages\/(notifications|agreement)\//.test(route)

/** Signing in, reading the terms, a family's pages: no coach need be there, so none of a coach's tools are. */
export const isVisitorRoute = (path: string): boolean =>
  /^\/packages\/(appLink|agreement|parent|passwordLogin)\//.test(path)

export const isShellExempt = (path: string): boolean => isVisitorRoute(path) || path === '/pages/home/index'

/** False for the terms, which also open inside the account page's frame. */
export const trainingReturnAllowed = (route: string): boolean =>
  !/^\/?packages\/agreement\/index\/?(\?|$)/.test(route)

/** Whether the desktop workbench may ask for this route, which it writes without the leading slash. */
export const desktopMayOpen = (route: string): boolean =>
  /^(pages|packages)\/[A-Za-z]+\/(index|detail|manage)$/.test(route) && !route.startsWith('packages/parent')
