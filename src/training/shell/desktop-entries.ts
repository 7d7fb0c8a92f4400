/*
 * Puts two functions on the global object and gives back the stop that removes them. Both save
 * first: the exit writes the drafts before it asks the host, and the navigation waits for the
 * changes before it replaces the route.
 */
import type { Stop } from '../../kit/env/env.ts'
import type { PageServices } from '../page-kit/services.ts'
import { desktopMayOpen } from '../routes/route-classes.ts'

type Deps = Pick<PageServices, 'host' | 'navigation' | 'router' | 'overlays'>

/** What the desktop workbench calls from outside the frame. */
function desktopEntries({ host, navigation, router, overlays }: Deps) {
  return {
    peTrainingExit(): Promise<boolean> {
      navigation.saveDraftsNow()
      return host.prepareTrainingExit()
    },
    async peTrainingNavigate(route: unknown): Promise<boolean> {
      if (typeof route !== 'string' || !desktopMayOpen(route)) return false
      try {
        // When saving fails, the replace is never reached and the present page stays.
        await navigation.saveTrainingChanges()
        await router.replace(`/${route}`)
        return true
      } catch {
        overlays.toast('切换尚未完成，原记录保留，请重试')
        return false
      }
    },
  }
}

export function offerToDesktop(services: Deps): Stop {
  const entries = desktopEntries(services)
  Object.assign(globalThis, entries)
  return () => {
    for (const name of Object.keys(entries)) Reflect.deleteProperty(globalThis, name)
  }
}
