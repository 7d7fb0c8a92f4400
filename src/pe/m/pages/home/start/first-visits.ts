import type { Stop } from '../../../../../kit/env/env.ts'
import type { HomeContext } from '../context.ts'

/** Shows a teacher around each tab that is new to this phone. The page does without when that fails. */
export function followFirstVisits({ env, onTab }: Pick<HomeContext, 'env' | 'onTab'>): Stop {
  const look = () => {
    import('../../../shell/tour/tour.ts').then(({ PE_MT }) => PE_MT.auto()).catch(() => undefined)
  }
  const stops = [onTab(look), env.page.on('pageshow', look)]
  look()
  return () => {
    for (const stop of stops) stop()
  }
}
