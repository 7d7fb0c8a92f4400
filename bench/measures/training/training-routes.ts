/*
 * Opens the application's routes one after another and times each until its page has content and
 * no waiting placeholder. The routes are split between two walks, one signed in as a teacher and
 * one as a parent, each with its own app and phone. In every round a walk loads the empty page,
 * then the first screen, and from there changes only the hash, so the routes open inside a running
 * application. The empty page's median serves as the reference for all routes of that walk.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { isParentRoute, PARENT_HOME } from '../../../src/training/routes/route-classes.ts'
import { FIRST_ROUTE, ROUTES, type RoutePath } from '../../../src/training/routes/routes.ts'
import { routeQueries } from '../../../stand-ins/cloud/training/route-queries.ts'
import { startTeams } from '../../../stand-ins/cloud/training/start-data.ts'
import { startPhoneApp } from '../../../stand-ins/phone-app/index.ts'
import type { Bench } from '../../bench.ts'
import { type Figure, median, type PageMeasure } from '../../measure.ts'
import { watchPages } from '../../page-probe.ts'
import { leaveForVault } from '../../training-team.ts'

const ROUNDS = 3

/** The two first screens have a measure of their own; the others lead on at once for whoever is signed in. */
const NOT_OPENED: readonly string[] = [
  FIRST_ROUTE,
  PARENT_HOME,
  '/pages/home/index',
  '/packages/appLink/index',
  '/packages/passwordLogin/index',
]

/** Each route of the running application, opened for the first time, until it waits for nothing more. */
const trainingRoutes: PageMeasure = {
  async measure(bench) {
    if (!existsSync(join(bench.site, 'training'))) return []
    const routes = (Object.keys(ROUTES) as RoutePath[]).filter((route) => !NOT_OPENED.includes(route))
    // A parent route with `approvals` in its path goes to the teacher's walk instead.
    const isFamilys = (route: string) => isParentRoute(route) && !route.includes('approvals')
    return [
      ...(await walk(
        bench,
        'teacher',
        routes.filter((route) => !isFamilys(route)),
      )),
      ...(await walk(bench, 'parent', routes.filter(isFamilys))),
    ]
  },
}

export default trainingRoutes

async function walk(bench: Bench, state: 'teacher' | 'parent', routes: RoutePath[]): Promise<Figure[]> {
  const queries = await routeQueries(bench.cloud)
  const app = await startPhoneApp({ site: bench.site, cloud: bench.cloud, state })
  const phone = await bench.phone('nothing')
  try {
    const probe = await watchPages(phone.context)
    const tab = await phone.tab()
    await tab.goto(app.open(bench.emptyPage))
    if (state === 'teacher') await leaveForVault(tab, 0, startTeams.basketball)

    const empty: number[] = []
    // A map keeps the order of insertion, so every round opens the routes in the same order and
    // each meets the same pages before it.
    const times = new Map(routes.map((route) => [route, [] as number[]]))
    for (let round = 0; round < ROUNDS; round++) {
      // The cloud gives an account only a few tickets a minute, and counts them in its memory.
      bench.cloud.restart()
      await tab.goto(app.open(bench.emptyPage))
      empty.push(await probe.usable(tab))
      // Coming from the empty page loads the application anew, so each route is opened for the
      // first time in every round, not just in the first.
      await tab.goto(app.open(`/training/index.html#${state === 'teacher' ? FIRST_ROUTE : PARENT_HOME}`))
      // Only the waiting matters here; the first screen's time is thrown away.
      await probe.usable(tab)
      for (const [path, taken] of times) {
        // What the page before still reads is not this one's time.
        await tab.waitForTimeout(500)
        taken.push(await tab.evaluate(timeToOpen, { path, query: queries[path] ?? '' }))
      }
    }
    return [...times].map(([path, taken]) => ({
      of: `training#${path}`,
      what: 'usable',
      value: median(taken),
      unit: 'ms',
      reference: median(empty),
      limit: { times: 3 },
    }))
  } finally {
    await phone.context.close()
    await app.close()
  }
}

function timeToOpen({ path, query }: { path: string; query: string }): Promise<number> {
  return new Promise((resolve, reject) => {
    // The clock starts and the observer is set up before the hash changes, so nothing the route
    // draws can be missed.
    const began = performance.now()
    const watch = new MutationObserver(() => {
      const page = document.querySelector(`[data-route="${path}"]:not([hidden])`)
      // A page that is still empty, or that shows a wait sign or a skeleton, is not open yet; the
      // next mutation looks again.
      if (!page?.firstElementChild || page.querySelector('.m-wait, .training-skeleton')) return
      watch.disconnect()
      // A frame callback runs before the frame is painted. The timeout set inside it runs
      // afterwards, so the drawing is part of the time.
      requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - began)))
    })
    watch.observe(document, { childList: true, subtree: true })
    // Once the promise has been resolved, this late rejection has no effect.
    setTimeout(() => reject(new Error(`${path} did not open`)), 20_000)
    // A change of hash keeps the document, and with it this promise and its observer; a full
    // navigation would destroy both.
    location.assign(`#${path}${query}`)
  })
}
