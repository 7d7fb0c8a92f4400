import { pageLink } from '../page-link.ts'
import type { ClassEntry, CurrentClass } from './score-classes.ts'

/** What a class switch leaves behind: the old class, and the test task that was made for it. */
const OF_THE_OLD_CLASS = ['c', 'cid', 'pcid', 'task', 't']

/** Only a relative address is resolved against it, and nothing of it is in the result. */
const ANYWHERE = 'http://localhost/'

/** The token that a link of this page may carry; empty inside the app. */
export type TokenForLinks = (given: string) => string

/** The page's own address for another class, relative to the phone pages' folder. */
export function classUrl(
  address: string,
  entry: CurrentClass,
  tokenFor: TokenForLinks,
  base: string = ANYWHERE,
): string {
  const { pathname, searchParams: old, hash } = new URL(address, base)
  const file = pathname.slice(pathname.lastIndexOf('/') + 1)
  const query = new URLSearchParams()
  if (file === 'fitness.html') {
    const project = old.get('p')
    if (project !== null) query.set('p', project)
    old.delete('p')
    // Each class goes on in its own test.
    old.delete('b')
  }
  query.set('c', entry.name)
  if (entry.id) query.set('cid', entry.id)
  const token = tokenFor(old.get('t') ?? '')
  if (token) query.set('t', token)
  for (const name of OF_THE_OLD_CLASS) old.delete(name)
  for (const [name, value] of old) query.append(name, value)
  return `${file}?${query}${hash}`
}

/** The home page where classes are chosen and their records begin. */
export function homeUrl(current: Partial<ClassEntry> | null | undefined, token: string): string {
  return pageLink('index', { tab: 'class', c: current?.name, cid: current?.id, t: token })
}

export function connectionUrl(token: string): string {
  return pageLink('connection', { t: token })
}
