/*
 * Measures how long the first screens of a coach and of a parent take, each beside an empty page
 * in the same app. The table of screens drives it: every entry gets a fresh app in the given
 * state, an optional filled vault, and a series of rounds that load the empty page and then the
 * screen. The medians of both series become one figure, with the entry's own factor as its limit.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { startTeams } from '../../../stand-ins/cloud/training/start-data.ts'
import { type AppState, startPhoneApp } from '../../../stand-ins/phone-app/index.ts'
import { median, type PageMeasure } from '../../measure.ts'
import { watchPages } from '../../page-probe.ts'
import { leaveForVault } from '../../training-team.ts'

interface FirstScreen {
  what: string
  route: string
  state: AppState
  /**
   * Without it, the rounds start at once and no vault is prepared beforehand.
   */
  storedBytes?: number
  times: number
}

const ROUNDS = 9

/**
 * `as const` keeps the state a literal, which `AppState` accepts after the spread; a plain string
 * would not fit.
 */
const COACHS = { route: '/pages/training/index', state: 'teacher' } as const

const FIRST_SCREENS: FirstScreen[] = [
  { what: 'usable in the app', ...COACHS, times: 3 },
  { what: 'usable in the app, 2 MiB stored', ...COACHS, storedBytes: 2 * 2 ** 20, times: 5 },
  {
    what: 'parent home usable',
    route: '/packages/parent/index',
    state: 'parent',
    times: 3,
  },
]

/** From the tap until the coach's vault is open or the parent's children are drawn, beside an empty page in the same app. */
const firstScreens: PageMeasure = {
  async measure(bench) {
    if (!existsSync(join(bench.site, 'training'))) return []
    const figures = []
    // One screen is finished before the next begins, so that two of them never compete for the
    // machine.
    for (const screen of FIRST_SCREENS) figures.push(await measureScreen(bench, screen))
    return figures
  },
}

async function measureScreen(
  bench: Parameters<PageMeasure['measure']>[0],
  { what, route, state, storedBytes, times }: FirstScreen,
) {
  const app = await startPhoneApp({ site: bench.site, cloud: bench.cloud, state })
  const phone = await bench.phone('nothing')
  try {
    const probe = await watchPages(phone.context)
    const tab = await phone.tab()
    if (storedBytes) {
      await tab.goto(app.open(bench.emptyPage))
      await leaveForVault(tab, storedBytes, startTeams.basketball)
    }
    const rounds: { empty: number; training: number }[] = []
    // Counting from 0 through `ROUNDS` gives ten rounds; one is dropped below and nine remain, so
    // the median is the fifth smallest time.
    for (let round = 0; round <= ROUNDS; round++) {
      // The cloud gives an account only a few tickets a minute, and counts them in its memory.
      bench.cloud.restart()
      await tab.goto(app.open(bench.emptyPage))
      const empty = await probe.usable(tab)
      await tab.goto(app.open(`/training/index.html#${route}`))
      // `marked` waits for the page's own mark. `usable` would fall back to the first frame if the
      // mark took longer than the probe's patience, and so report too short a time.
      rounds.push({ empty, training: await probe.marked(tab, 'usable') })
    }
    // The first round warms up the browser.
    const warm = rounds.slice(1)
    return {
      of: 'training/index.html',
      what,
      value: median(warm.map(({ training }) => training)),
      unit: 'ms' as const,
      reference: median(warm.map(({ empty }) => empty)),
      limit: { times },
    }
  } finally {
    await phone.context.close()
    await app.close()
  }
}

export default firstScreens
