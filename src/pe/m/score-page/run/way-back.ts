import type { OpenTiming } from '../../timing/stopwatch/record.ts'

/** The way to the page that started a timing, without leaving the app; nothing when it is on another site. */
export function wayBack({ origin }: Pick<OpenTiming, 'origin'>, here: URL): string | undefined {
  try {
    const there = new URL(origin)
    // The app's own scheme has no origin to compare.
    const isHere = there.protocol === here.protocol && there.host === here.host
    return isHere ? `${there.pathname}${there.search}${there.hash}` : undefined
  } catch {
    return undefined
  }
}
