import type { PageServices } from '../../page-kit/services.ts'
import { isParentRoute, isVisitorRoute, OFFLINE_ROUTE } from '../../routes/route-classes.ts'

/** A new link relaunches the page. It must wait while a round that was timed offline is running or unsaved. */
export function mayLeaveForReconnect(
  services: Pick<PageServices, 'router' | 'identity' | 'vault' | 'stopwatches'>,
): boolean {
  const { router, identity, vault, stopwatches } = services
  const { path } = router.top.peek()
  // A parent who still holds a token gains nothing by it, and would lose a half-written request.
  if ((isVisitorRoute(path) || isParentRoute(path)) && identity.tokenStorage.getStorageSync('parentToken'))
    return false
  const session = identity.offline.getOfflineTrainingSession()
  if (path !== OFFLINE_ROUTE || !session || !vault.trainingStorageReady()) return true
  try {
    return stopwatches.preparedStopwatches(session.userId, session.schoolId).length === 0
  } catch {
    return false
  }
}
