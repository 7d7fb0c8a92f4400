import type { BrowserContext, Page } from 'playwright-core'

/** How long a page may take after its first frame to call itself usable. */
const PATIENCE_MS = 3_000

export interface PageProbe {
  /**
   * Milliseconds from the start of the navigation until the page set its mark `usable`; for a page that sets
   * none, until the first frame after it had loaded.
   */
  usable(page: Page): Promise<number>
  /**
   * Milliseconds from the start of the navigation until the page set this mark. It only listens: what a driver
   * brings into a page to look for elements takes longer than some pages do.
   */
  marked(page: Page, name: string): Promise<number>
  /**
   * Taps the first of these elements that can be tapped. Gives the milliseconds from the finger's release until
   * the next frame was drawn; nothing when there is no such element or the tap leads to another page.
   */
  tap(page: Page, selector: string): Promise<number | undefined>
}

type Watched = typeof globalThis & {
  benchTap?: Promise<number>
  /** When the page sets, or has set, this mark. */
  benchMark(name: string): Promise<number>
}

/** Watches the pages of a phone from inside. To be called before its first tab opens. */
export async function watchPages(context: BrowserContext): Promise<PageProbe> {
  await context.addInitScript(watch)
  const unmarked = new Set<string>()

  return {
    async usable(page) {
      const { pathname } = new URL(page.url())
      const { at, marked } = await page.evaluate(usableAt, unmarked.has(pathname) ? 0 : PATIENCE_MS)
      if (!marked) unmarked.add(pathname)
      return at
    },
    marked: (page, name) => page.evaluate((wanted) => (globalThis as Watched).benchMark(wanted), name),
    async tap(page, selector) {
      const place = await page.evaluate(placeToTap, selector)
      if (!place) return undefined
      // `touchscreen.tap` would stamp the release at once, and then hold back the contact for some frames.
      const devtools = await context.newCDPSession(page)
      await devtools.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [place] })
      await devtools.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
      const drawn = await page.evaluate(() => (globalThis as Watched).benchTap).catch(() => undefined)
      await devtools.detach()
      return drawn
    },
  }
}

function watch(): void {
  const afterNextFrame = (run: () => void) =>
    requestAnimationFrame(() => {
      const drawn = new MessageChannel()
      drawn.port1.onmessage = run
      drawn.port2.postMessage(undefined)
    })

  ;(globalThis as Watched).benchMark = (name) =>
    new Promise((resolve) => {
      const look = () => {
        const [entry] = performance.getEntriesByName(name, 'mark')
        if (entry) resolve(entry.startTime)
      }
      new PerformanceObserver(look).observe({ entryTypes: ['mark'] })
      look()
    })

  addEventListener('load', () => afterNextFrame(() => performance.mark('bench-first-frame')))
  addEventListener(
    'click',
    ({ timeStamp }) => {
      const drawn = new Promise<number>((resolve) => {
        afterNextFrame(() => resolve(performance.now() - timeStamp))
      })
      ;(globalThis as Watched).benchTap = drawn
    },
    true,
  )
}

async function usableAt(patience: number): Promise<{ at: number; marked: boolean }> {
  const { benchMark } = globalThis as Watched
  const firstFrame = await benchMark('bench-first-frame')
  const usable = await Promise.race([
    benchMark('usable'),
    new Promise<undefined>((resolve) => setTimeout(resolve, patience)),
  ])
  return { at: usable ?? firstFrame, marked: usable !== undefined }
}

function placeToTap(selector: string): { x: number; y: number } | undefined {
  for (const element of document.querySelectorAll(selector)) {
    const { left, top, width, height } = element.getBoundingClientRect()
    const place = { x: left + width / 2, y: top + height / 2 }
    if (width > 0 && element.contains(document.elementFromPoint(place.x, place.y))) return place
  }
  return undefined
}
