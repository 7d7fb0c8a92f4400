/*
 * Starts the to-do page. `startPage` receives the hub, the teacher watch and the place to draw in,
 * and its callback receives a `life`. The callback builds the session around that `life` and
 * returns the page, which is given the same one.
 */
import '../../../../kit/ui/page.ts'
import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { loadLiveReceipts, MHUB, watchTeacherContext } from '../../hub/hub-entry.ts'
import { startPage } from '../../recording/start-page.tsx'
import { MFORM } from '../../shell/drafts/form-drafts.ts'
import { browserHistory } from '../../shell/navigation/browser.ts'
import { TodoPage } from './page.tsx'
import { createSession } from './session.ts'

const env = browserEnv()
/**
 * Falls back to the body, so there is a place to draw in even without a `#page` element.
 */
const place = document.getElementById('page') ?? document.body

void startPage({ hub: MHUB, watchTeacher: watchTeacherContext, page: env.page, place }, (life) => {
  const session = createSession({
    env,
    hub: MHUB,
    loadReceipts: loadLiveReceipts,
    drafts: MFORM,
    life,
    history: browserHistory,
  })
  return (
    <TodoPage session={session} life={life} address={env.page.address()} token={MHUB.navigationToken()} />
  )
})
