import type { Stop } from '../../../../../kit/env/env.ts'
import { PE_MT } from '../../../shell/tour/tour.ts'
import type { HomeContext } from '../context.ts'

/** Shows a teacher around each tab that is new to this phone. */
export function followFirstVisits({ env, onTab }: Pick<HomeContext, 'env' | 'onTab'>): Stop {
  const stops = [onTab(PE_MT.auto), env.page.on('pageshow', PE_MT.auto)]
  PE_MT.auto()
  return () => {
    for (const stop of stops) stop()
  }
}
