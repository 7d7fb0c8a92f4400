import { failureText } from '../../kit/text/failure-text.ts'
import { closeTopLayer } from '../../kit/ui/layers/open-layers.ts'
import type { PageServices } from '../page-kit/services.ts'

/** Once for each page load, before the first drawing: the pages' guards then join the link begun here. */
export function launch(services: PageServices): void {
  saveOnEveryWayOut(services)
  reloadWhenRestoredClosed(services)
  linkToHost(services)
}

function saveOnEveryWayOut({ env, router, navigation, overlays }: PageServices): void {
  // A sheet belongs to its page: the browser's back closes the sheet first.
  router.guardBrowserMoves(async (move) => closeTopLayer() || navigation.saveAndMove(move))
  router.beforeRelaunch(() => {
    navigation.saveDraftsNow()
    overlays.dismiss()
  })
  env.page.on('pagehide', navigation.saveDraftsNow)
}

/** Leaving has closed the vault and blocked the screen, and the back-forward cache keeps both. */
function reloadWhenRestoredClosed({ env, vault }: PageServices): void {
  env.page.on('pageshow', ({ restored }) => {
    if (restored && !vault.trainingStorageReady()) env.page.reload()
  })
}

function linkToHost({ host, desktop, session, overlays }: PageServices): void {
  if (!host.hasHostAccountBridge() && !desktop.desktopTrainingHost()) return
  try {
    session.clearAppSession()
    void host.linkFromHost(true)
  } catch (error) {
    overlays.toast(failureText(error, '登录失败'))
  }
}
