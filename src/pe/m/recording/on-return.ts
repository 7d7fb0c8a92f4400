import type { PageWorld } from '../../../kit/env/env.ts'
import type { PageLife } from './page-life.ts'

/**
 * Phones keep a page open over lessons and nights: coming back to it is like opening it. Calls `comeBack` each time
 * the page is shown again, once it is sure that the same teacher is there.
 */
export function onReturn(
  page: Pick<PageWorld, 'on' | 'visible'>,
  life: Pick<PageLife, 'wait'>,
  comeBack: () => void,
): void {
  page.on('visibilitychange', () => {
    if (page.visible()) life.wait(Promise.resolve()).then(comeBack, () => undefined)
  })
}
