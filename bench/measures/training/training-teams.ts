/*
 * Times the launch of the teams tab beside an empty page, and a roster search among 600 pupils
 * beside the same search among 60. All of it shares one app, one phone and one tab. `launch` gives
 * both load times of a round, while `searchAmong` first tops up the school in the cloud, then
 * launches the roster and searches it repeatedly. The smaller roster must come first, because
 * pupils are only added between the two; they are removed at the very end.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import type { World } from '../../../stand-ins/cloud/ground/route.ts'
import { schoolDb } from '../../../stand-ins/cloud/ground/school-rows.ts'
import { addAthlete } from '../../../stand-ins/cloud/training/athletes.ts'
import { athletes } from '../../../stand-ins/cloud/training/tables.ts'
import { defaultOwner } from '../../../stand-ins/owners.ts'
import { startPhoneApp } from '../../../stand-ins/phone-app/index.ts'
import { type Figure, median, type PageMeasure } from '../../measure.ts'
import { watchPages } from '../../page-probe.ts'

const ROUNDS = 7
/**
 * Marks the pupils added here, so that the cleanup can find them again.
 */
const EXTRA_CLASS = '测速班'
/** The roster waits this long after the last key; the wait is no part of the drawing. */
const SETTLE_MS = 250

/** The teams tab until it lists the teams, and a search in a roster of 600 against one of 60. */
const teamsAndRoster: PageMeasure = {
  async measure(bench) {
    if (!existsSync(join(bench.site, 'training'))) return []
    const app = await startPhoneApp({ site: bench.site, cloud: bench.cloud })
    const phone = await bench.phone('nothing')
    try {
      const probe = await watchPages(phone.context)
      const tab = await phone.tab()

      async function launch(route: string, shows: string): Promise<{ empty: number; shown: number }> {
        // The cloud gives an account only a few tickets a minute, and counts them in its memory.
        bench.cloud.restart()
        await tab.goto(app.open(bench.emptyPage))
        const empty = await probe.usable(tab)
        // Returns once the navigation is committed, so the wait below begins while the page is
        // still loading.
        await tab.goto(app.open(`/training/index.html#${route}`), { waitUntil: 'commit' })
        // As long as nothing matches, the result is null and the wait goes on. On a match it is
        // the page's own clock, which counts from the start of this navigation.
        const seen = await tab.waitForFunction(
          (what) => document.querySelector(what) && performance.now(),
          shows,
        )
        return { empty, shown: Number(await seen.jsonValue()) }
      }

      async function searchAmong(count: number): Promise<number> {
        bench.cloud.withWorld((world) => fillSchool(world, count))
        await launch('/pages/roster/index', '.roster-card')
        const times: number[] = []
        for (let round = 0; round < ROUNDS; round++) {
          times.push(await search(tab, '学生1'))
          // Clearing the field brings the whole list back, so that the next search changes the
          // grid again. Its time is not kept.
          await search(tab, '')
        }
        return median(times)
      }

      // The first launch warms up the browser.
      await launch('/pages/teams/index', '.teams-card')
      const rounds = []
      for (let round = 0; round < ROUNDS; round++)
        rounds.push(await launch('/pages/teams/index', '.teams-card'))
      // The elements are evaluated from left to right, so the search among 60 is over before the
      // school grows to 600.
      const [among60, among600] = [await searchAmong(60), await searchAmong(600)]
      return [
        figure(
          'teams tab',
          'teams listed',
          median(rounds.map(({ shown }) => shown)),
          median(rounds.map(({ empty }) => empty)),
        ),
        figure('roster of 600', 'settled search', among600, among60),
      ]
    } finally {
      // This runs after a failure too, so the added pupils do not stay behind in the bench's
      // cloud.
      bench.cloud.withWorld(({ db }) =>
        db(athletes).removeWhere(({ className }) => className === EXTRA_CLASS),
      )
      await phone.context.close()
      await app.close()
    }
  },
}

export default teamsAndRoster

function figure(of: string, what: string, value: number, reference: number): Figure {
  return { of, what, value, unit: 'ms', reference, limit: { times: 3 } }
}

function fillSchool({ db, now }: World, count: number): void {
  const school = schoolDb(db, defaultOwner.workspaceId)
  // Counts on from the pupils already there: with 45 present and 60 wanted, 15 are added, and none
  // when the school is large enough. Names repeat every fifty, so number 123 is called 学生23.
  for (let at = school(athletes).all().length; at < count; at++) {
    addAthlete(school, now, {
      name: `学生${at % 50}`,
      className: EXTRA_CLASS,
      event: 'sprint',
      initialScore: 14,
    })
  }
}

/** From the moment at which the search settles until the frame with its cards has been drawn. */
function search(tab: Page, typed: string): Promise<number> {
  return tab.getByLabel('搜索学生姓名或班级').evaluate(
    async (field: HTMLInputElement, { text, settleMs }) => {
      // The observer is in place before the input event, or a quick redraw could go unnoticed. It
      // waits for a first mutation, so the typed text has to change the list.
      const changed = new Promise((resolve) => {
        const grid = document.querySelector('.roster-grid') ?? document.body
        new MutationObserver(resolve).observe(grid, { childList: true, subtree: true })
      })
      // The settling time is taken off in advance: with an input at 1000 the search settles at
      // 1250, and a frame drawn by 1290 gives 40 ms.
      const settles = performance.now() + settleMs
      field.value = text
      field.dispatchEvent(new Event('input'))
      await changed
      await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
      return performance.now() - settles
    },
    { text: typed, settleMs: SETTLE_MS },
  )
}
