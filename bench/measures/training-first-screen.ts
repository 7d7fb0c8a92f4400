import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { startPhoneApp } from '../../stand-ins/phone-app/index.ts'
import { median, type PageMeasure } from '../measure.ts'
import { watchPages } from '../page-probe.ts'

const ROUNDS = 9
const FIRST_SCREEN = '/training/index.html#/pages/training/index'

/** From the tap on 训练 until the coach is linked and the vault open, beside an empty page in the same app. */
const firstScreen: PageMeasure = {
  async measure(bench) {
    if (!existsSync(join(bench.site, 'training'))) return []
    const app = await startPhoneApp({ site: bench.site, cloud: bench.cloud })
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
        rounds.push({ empty: await usable(bench.emptyPage), training: await usable(FIRST_SCREEN) })
        await tab.getByText('已保存到本机').waitFor()
      }
      // The first round warms up the browser.
      const warm = rounds.slice(1)
      return [
        {
          of: 'training/index.html',
          what: 'usable in the app',
          value: median(warm.map(({ training }) => training)),
          unit: 'ms',
          reference: median(warm.map(({ empty }) => empty)),
          limit: { times: 3 },
        },
      ]
    } finally {
      await phone.context.close()
      await app.close()
    }
  },
}

export default firstScreen
