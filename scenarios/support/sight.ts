import type { Page, Request } from 'playwright-core'
import { expect } from 'vitest'

/** What a teacher has before them. */
export interface Sight {
  /** The page's file; in the training application its route. */
  place: string
  /** The panel of the home page. */
  panel: string
  sheet: boolean
  /** The texts of error cards and failure notices. */
  alarms: string[]
  /** All that is written on the screen, and what is chosen or folded out. */
  words: string
}

export interface Screen {
  /**
   * The screen once nothing is on its way any more and `wanted` holds. Error cards and failed requests fail the
   * test under the name of the step.
   */
  settled(step: string, wanted?: (sight: Sight) => boolean): Promise<Sight>
  /** How many requests the tab has made. */
  asked(): number
}

const PATIENCE_MS = 40_000
const LOOK_AGAIN_MS = 30

/** Follows a tab from its next page on. */
export async function watchScreen(page: Page): Promise<Screen> {
  const unanswered = new Set<Request>()
  const failed: string[] = []
  let asked = 0
  page.on('request', (request) => {
    // The app holds this one open until it has something to tell.
    if (request.url().includes('/phone-app/events')) return
    if (request.isNavigationRequest()) unanswered.clear()
    unanswered.add(request)
    asked++
  })
  page.on('requestfinished', (request) => unanswered.delete(request))
  page.on('requestfailed', (request) => {
    unanswered.delete(request)
    // Leaving a page breaks off what it has asked for.
    if (request.failure()?.errorText !== 'net::ERR_ABORTED') failed.push(request.url())
  })
  await page.addInitScript(() =>
    addEventListener('beforeunload', () => document.documentElement.setAttribute('data-waiting', '')),
  )

  const look = async () => (unanswered.size > 0 ? undefined : page.evaluate(readSight).catch(() => undefined))

  return {
    asked: () => asked,
    async settled(step, wanted = () => true) {
      const giveUpAt = Date.now() + PATIENCE_MS
      let before: Sight | undefined
      while (Date.now() < giveUpAt) {
        const now = await look()
        if (now && now.words === before?.words && unanswered.size === 0 && wanted(now)) {
          expect.soft([...now.alarms, ...failed.splice(0)], step).toEqual([])
          return now
        }
        before = now
        await page.waitForTimeout(LOOK_AGAIN_MS)
      }
      return expect.fail(`${step}: stuck at ${page.url()} with ${await page.locator('body').innerText()}`)
    },
  }
}

/** Nothing while the page waits for something. */
function readSight(): Sight | undefined {
  const shown = (selector: string) =>
    [...document.querySelectorAll<HTMLElement>(selector)].filter((element) => element.checkVisibility())
  const waits = shown(
    '.m-wait, [aria-busy="true"], [data-waiting], .training-skeleton, [data-link-phase="linking"]',
  )
  const route = shown('.training-page')[0]?.dataset['route']
  if (waits.length > 0 || shown('h1, h2').length === 0) return undefined
  if (route && !location.hash.startsWith(`#${route}`)) return undefined
  const marks = shown('[aria-pressed="true"], [aria-expanded="true"]').map(({ textContent }) => textContent)
  return {
    place: route ?? location.pathname.replace(/^.*\//, ''),
    panel: shown('[data-panel]')[0]?.dataset['panel'] ?? '',
    sheet: shown('[role="dialog"], [role="alertdialog"], dialog').length > 0,
    alarms: shown('[role="alert"], .m-strip.bad, [data-link-phase]').flatMap(
      ({ textContent }) => textContent || [],
    ),
    // biome-ignore lint/performance/useDomNodeTextContent: hidden panels and covered pages must not count
    words: [document.body.innerText, ...marks].join('\n'),
  }
}
