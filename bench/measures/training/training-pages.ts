import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { startPhoneApp } from '../../../stand-ins/phone-app/index.ts'
import type { Bench } from '../../bench.ts'
import { type Figure, median, type PageMeasure } from '../../measure.ts'
import { watchPages } from '../../page-probe.ts'
import { leaveForVault, withTeamOf } from '../../training-team.ts'

const ROUNDS = 7
const ATHLETES = 60
/** The vault is read whole, so a well-filled one may take its time. */
const VAULTS = [
  { holds: '', bytes: 0, times: 3 },
  { holds: ', 2 MiB stored', bytes: 2 * 2 ** 20, times: 5 },
]

/** A page is usable when it has drawn `count` elements of `rowClass`. */
const PAGES = [
  { name: 'check-in', route: '/pages/attendance/index', rowClass: 'check-in-card', count: ATHLETES },
  { name: 'score entry', route: '/pages/scores/index', rowClass: 'entry-row', count: ATHLETES },
  { name: 'stopwatch', route: '/packages/stopwatch/index', rowClass: 'stopwatch-clock', count: 1 },
]

/** From a cold launch until the work is drawn, with a large team. */
const trainingPages: PageMeasure = {
  async measure(bench) {
    if (!existsSync(join(bench.site, 'training'))) return []
    return withTeamOf(bench, ATHLETES, async () => {
      const figures: Figure[] = []
      for (const page of PAGES) {
        for (const vault of VAULTS) figures.push(await launchTime(bench, page, vault))
      }
      return figures
    })
  },
}

export default trainingPages

async function launchTime(
  bench: Bench,
  { name, route, rowClass, count }: (typeof PAGES)[number],
  { holds, bytes, times }: (typeof VAULTS)[number],
): Promise<Figure> {
  const app = await startPhoneApp({ site: bench.site, cloud: bench.cloud })
  const phone = await bench.phone('nothing')
  try {
    const probe = await watchPages(phone.context)
    await phone.context.addInitScript(markRows, { rowClass, count })
    const tab = await phone.tab()
    const round = async () => {
      // The cloud gives an account only a few tickets a minute, and counts them in its memory.
      bench.cloud.restart()
      await tab.goto(app.open(bench.emptyPage))
      const empty = await probe.usable(tab)
      await tab.goto(app.open(`/training/index.html#${route}`))
      return { empty, rows: await probe.marked(tab, 'rows') }
    }

    await tab.goto(app.open(bench.emptyPage))
    await leaveForVault(tab, bytes)
    // The first launch fills the vault, and so does not count.
    await round()
    const rounds: { empty: number; rows: number }[] = []
    while (rounds.length < ROUNDS) rounds.push(await round())
    return {
      of: 'training/index.html',
      what: `${name} of ${ATHLETES} usable${holds}`,
      value: median(rounds.map(({ rows }) => rows)),
      unit: 'ms',
      reference: median(rounds.map(({ empty }) => empty)),
      limit: { times },
    }
  } finally {
    await phone.context.close()
    await app.close()
  }
}

function markRows({ rowClass, count }: { rowClass: string; count: number }): void {
  const watch = new MutationObserver(() => {
    if (document.getElementsByClassName(rowClass).length < count) return
    watch.disconnect()
    requestAnimationFrame(() => setTimeout(() => performance.mark('rows')))
  })
  watch.observe(document, { childList: true, subtree: true })
}
