/*
 * Starts the analysis page: builds the session from the hub, the identity, the computer reader and
 * the saved reports, resumes it, and only then renders. The back link has to wait for that too, as
 * it depends on where the session came from.
 */
import { render } from 'preact'
import '../../../../kit/ui/page.ts'
import '../../shell/navigation/navigation.ts'
import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { backLink } from '../../hub/chrome/page-frame.tsx'
// Before the identity, so that the hub hears first that the page is left, and keeps the account for the next one.
import { MHUB } from '../../hub/hub-entry.ts'
import { PE_M_COMPUTER } from './computer/pe-m-computer.ts'
import { PE_M_IDENTITY } from './identity/pe-m-identity.ts'
import { AnalysisPage } from './page.tsx'
import { PE_M_REPORT } from './saved/pe-m-report.ts'
import { createSession } from './session.ts'

const env = browserEnv()
const place = document.getElementById('page') ?? document.body

const session = createSession({
  env,
  hub: MHUB,
  identity: PE_M_IDENTITY,
  computer: PE_M_COMPUTER,
  savedReports: PE_M_REPORT,
  onOtherTeacher() {
    // Taken down first, so the former teacher's data does not stay on screen until the reload.
    render(null, place)
    env.page.reload()
  },
})

function navigationToken(): string {
  try {
    return MHUB.navigationToken()
  } catch {
    // The back link is still built when the hub gives no token.
    return ''
  }
}

void session.resume().then(() => {
  const back = backLink(
    session.cameFrom === 'class' ? 'class' : 'analysis',
    env.page.address(),
    navigationToken(),
  )
  place.replaceChildren()
  render(<AnalysisPage session={session} back={back} />, place)
  performance.mark('usable')
})
