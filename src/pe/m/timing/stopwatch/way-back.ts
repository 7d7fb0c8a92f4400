/** The way to the page that started a timing, without leaving the app; nothing when it is on another site. */
export function wayBack(origin: string, here: URL): string | undefined {
  try {
    const there = new URL(origin)
    // The app's own scheme has no origin to compare.
    const isHere = there.protocol === here.protocol && there.host === here.host
    return isHere ? linkTo(there) : undefined
  } catch {
    return undefined
  }
}

/** The address within its site. */
const linkTo = ({ pathname, search, hash }: URL): string => `${pathname}${search}${hash}`

/** Whether a timing was started at this very address. */
export const beganHere = (origin: string, here: URL): boolean => wayBack(origin, here) === linkTo(here)

const classIn = (address: string): string | undefined => /[?&]c=([^&#]*)/.exec(address)?.[1]

/** Whether a timing was started for a class, and for another one than this page. */
export const isOfOtherClass = (origin: string, here: URL): boolean =>
  classIn(origin) !== undefined && classIn(origin) !== classIn(here.href)

/** Whether a timing was started on this very page, opened with the same values of these members of its address. */
export function isSamePage(origin: string, here: URL, members: readonly string[]): boolean {
  try {
    const there = new URL(origin)
    const same = (name: string) =>
      (there.searchParams.get(name) ?? '') === (here.searchParams.get(name) ?? '')
    return there.origin === here.origin && there.pathname === here.pathname && members.every(same)
  } catch {
    return false
  }
}
