/*
 * Starts the roster page: startPage is given the hub and the element to draw in, and its callback
 * builds the session for the page's life and returns the view over it.
 */
import '../../../../kit/ui/page.ts'
import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { jpegFrom } from '../../../../kit/photo/jpeg.ts'
import { tell } from '../../../../kit/ui/layers/question.tsx'
import { MHUB, watchTeacherContext } from '../../hub/hub-entry.ts'
import { startPage } from '../../recording/start-page.tsx'
import { browserHistory } from '../../shell/navigation/browser.ts'
import { PE_M_NAV } from '../../shell/navigation/navigation.ts'
import { RosterPage } from './page.tsx'
import { createSession } from './session.ts'

const env = browserEnv()
const place = document.getElementById('page') ?? document.body

void startPage({ hub: MHUB, watchTeacher: watchTeacherContext, page: env.page, place }, (life) => {
  const session = createSession({
    env,
    hub: MHUB,
    life,
    history: browserHistory,
    // Does nothing when there is no navigation object.
    forward: (address) => PE_M_NAV?.forward(address),
    makePhoto: jpegFrom,
    tell,
  })
  return <RosterPage session={session} address={env.page.address()} token={MHUB.navigationToken()} />
})
