import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { type AppState, startPhoneApp } from '../../../stand-ins/phone-app/index.ts'
import { median, type PageMeasure } from '../../measure.ts'
import { watchPages } from '../../page-probe.ts'

interface FirstScreen {
  what: string
  route: string
  state: AppState
  /** Stands on the screen once the page is usable. */
  sign: string
}

const ROUNDS = 9

const FIRST_SCREENS: FirstScreen[] = [
  { what: 'usable in the app', route: '/pages/training/index', state: 'teacher', sign: '已保存到本机' },
  { what: 'parent home usable', route: '/packages/parent/index', state: 'parent', sign: '长按孩子卡片' },
]

/** From the tap until the coach's vault is open or the parent's children are drawn, beside an empty page in the same app. */
const firstScreens: PageMeasure = {
  async measure(bench) {
    if (!existsSync(join(bench.site, 'training'))) return []
    const figures = []
    for (const screen of FIRST_SCREENS) figures.push(await measureScreen(bench, screen))
    return figures
  },
}

async function measureScreen(
  bench: Parameters<PageMeasure['measure']>[0],
  { what, route, state, sign }: FirstScreen,
) {
  const app = await startPhoneApp({ site: bench.site, cloud: bench.cloud, state })
  const phone = await bench.phone('nothing')
  try {
    const probe = await watchPages(phone.context)
    const tab = await phone.tab()
    const usable = async (path: string) => {
      await tab.goto(app.open(path))
      return probe.usable(tab)
    }
    const rounds: { empty: number; training: number }[] = []
    for (let round = 0; round <= ROUNDS; round++) {
      // The cloud gives an account only a few tickets a minute, and counts them in its memory.
      bench.cloud.restart()
      rounds.push({
        empty: await usable(bench.emptyPage),
        training: await usable(`/training/index.html#${route}`),
      })
      await tab.getByText(sign).waitFor()
    }
    // The first round warms up the browser.
    const warm = rounds.slice(1)
    return {
      of: 'training/index.html',
      what,
      value: median(warm.map(({ training }) => training)),
      unit: 'ms' as const,
      reference: median(warm.map(({ empty }) => empty)),
      limit: { times: 3 },
    }
  } finally {
    await phone.context.close()
    await app.close()
  }
}

export default firstScreens
