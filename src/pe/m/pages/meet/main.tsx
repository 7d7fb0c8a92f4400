/*
 * Starts the meet page: opens the page's life on the hub, builds the session and draws the screen.
 * If one of these steps throws, a failure screen with the reason is drawn in its place.
 */
import '../../../../kit/ui/page.ts'
import '../../shell/navigation/navigation.ts'
import { type ComponentChild, render } from 'preact'
import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { errorText } from '../../../../kit/text/error-text.ts'
import { ask } from '../../../../kit/ui/layers/question.tsx'
import { MHUB, watchTeacherContext } from '../../hub/hub-entry.ts'
import { openPage } from '../../recording/page-life.ts'
import { MFORM } from '../../shell/drafts/form-drafts.ts'
import { MeetPage, ReadFailure } from './page.tsx'
import { createSession } from './session.ts'

const env = browserEnv()
const place = document.getElementById('page') ?? document.body

/**
 * The screen is emptied first, so that nothing of it stays visible while the page reloads.
 */
function gone(): void {
  render(null, place)
  env.page.reload()
}

/** The computer itself is asked first: the phone's copy of its configuration holds no meets. */
async function open(): Promise<ComponentChild> {
  try {
    const hub = { ...MHUB, getConfigFast: () => MHUB.getConfig() }
    const life = await openPage({ hub, watchTeacher: watchTeacherContext, gone })
    const session = createSession({ env, hub: MHUB, drafts: MFORM, life, ask })
    return <MeetPage session={session} token={MHUB.navigationToken()} leave={env.page.open} />
  } catch (error) {
    return <ReadFailure token={MHUB.navigationToken()} reason={errorText(error, '请检查电脑连接')} />
  }
}

// Elements already in the place are removed before the first render, because Preact would
// otherwise try to reuse them.
void open().then((screen) => {
  place.replaceChildren()
  render(screen, place)
  performance.mark('usable')
})
