export type Query = Readonly<Record<string, string | number | boolean | null | undefined>>

const PARENT_BEGINNINGS =
  /^\/parent\/(login|unbind|children|resolve-code|bind-by-code|leaves|subscribe-config)/
const PARENT_FOLDERS = /^\/parent\/(bind|child|notifications|class-pet-wall)($|[/?])/
const EMPTY_OR_DOTS = /[/\\](\.|%2e){0,2}($|[/\\])/i

/** Builds a path with each id encoded: apiPath`/teams/${id}/members`. Ids may come from the page's address. */
export function apiPath(parts: TemplateStringsArray, ...ids: readonly (string | number)[]): string {
  return String.raw(parts, ...ids.map((id) => encodeURIComponent(id)))
}

/** Whether a step of the path is empty, "." or "..": the call would reach another endpoint than the one meant. */
export function leadsElsewhere(path: string): boolean {
  return EMPTY_OR_DOTS.test(path.split('?')[0] ?? '')
}

/** The path with those fields that have a value. */
export function withQuery(path: string, query: Query = {}): string {
  const pairs = Object.entries(query).flatMap(([name, value]) =>
    value == null ? [] : `${encodeURIComponent(name)}=${encodeURIComponent(value)}`,
  )
  return pairs.length === 0 ? path : `${path}${path.includes('?') ? '&' : '?'}${pairs.join('&')}`
}

/** Whether a path is called as a parent, not as a teacher. */
export function isParentUrl(path: string): boolean {
  return PARENT_BEGINNINGS.test(path) || PARENT_FOLDERS.test(path)
}
