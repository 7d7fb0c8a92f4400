/** The pages that keep a history of their own. All others are left by plain links. */
const NAMES = [
  'about',
  'account',
  'admin',
  'analysis',
  'badges',
  'class',
  'class-tools',
  'classroom',
  'connection',
  'entrance',
  'final',
  'fitness',
  'index',
  'listen',
  'local-roster',
  'meet',
  'points',
  'queue',
  'quick',
  'rollcall',
  'roster',
  'snap',
  'team',
  'test-tasks',
  'timer',
  'todo',
]

export const HOME = 'index.html'

/**
 * The address by which a page of the app is remembered, read from the page at `here`; nothing for any other
 * address. The pairing code of browser pages is left out: it must not get into the history.
 */
export function pageAddress(address: string, here: URL): string | undefined {
  const url = resolve(address, here)
  if (!url || url.protocol !== here.protocol || url.host !== here.host || url.username || url.password) {
    return undefined
  }
  const folder = here.pathname.slice(0, here.pathname.lastIndexOf('/') + 1)
  if (!NAMES.some((name) => url.pathname === `${folder}${name}.html`)) return undefined
  const query = new URLSearchParams(url.search)
  query.delete('t')
  url.search = query.toString()
  return url.href
}

export function isHome(here: URL): boolean {
  return here.pathname.endsWith(`/${HOME}`)
}

/** Two addresses of one page lead to the same place but for where they scroll to. */
export function withoutFragment(address: string): string {
  return address.split('#', 1).join('')
}

function resolve(address: string, here: URL): URL | undefined {
  try {
    return new URL(address, here)
  } catch {
    return undefined
  }
}
