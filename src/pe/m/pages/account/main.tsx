/*
 * Starts the account page in the browser, or forwards to the badges page when the address ends in
 * #badges. Otherwise it builds the page's state, publishes two objects drawn from it, starts it
 * and renders it into the page element, or into the body if there is none.
 */
import { render } from 'preact'
import '../../../../kit/ui/page.ts'
import { phaseLabel } from '../../../../kit/account/phases.ts'
import { safeSnapshot } from '../../../../kit/account/snapshot.ts'
import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { publish } from '../../../../kit/publish.ts'
import { peDevicePanel } from '../../shell/device-panel/device-approval.tsx'
// The way back leads through the pages that the teacher came by.
import '../../shell/navigation/navigation.ts'
import { Page } from './page.tsx'
import { validPassword } from './password/checks.ts'
import { createAccountPage } from './session.ts'

const env = browserEnv()

if (env.page.address().hash === '#badges') env.page.open('badges.html', 'replace')
else start()

function start(): void {
  const page = createAccountPage(env, peDevicePanel)
  const { account, password, switchCheck } = page
  publish('peAccountPage', {
    // A getter, so that each reader gets the snapshot of that moment and not the one from
    // start-up.
    get snapshot() {
      return account.snapshot.value
    },
    password: account.password,
    safeSnapshot,
    phaseLabel,
    reviewBeforeIdentityChange: switchCheck.review,
    refresh: account.refresh,
  })
  publish('pePasswordAuth', { state: password.state, reset: password.reset, validPassword })
  page.start()
  render(<Page page={page} />, document.getElementById('page') ?? document.body)
  performance.mark('usable')
}
