/*
 * Starts the points page: the class is resolved from the address and the hub's local date, and
 * when it opens, one session is made and handed to the page that draws it. Otherwise the refusal
 * screen is drawn, and a watch is set up that can reload the page. When the start has resolved, a
 * note about a kept journal may still be placed above an error card.
 */
import '../../../../kit/ui/page.ts'
import '../../timing/motion/motion.css'
import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { afterDrawing } from '../../../../kit/time/after-drawing.ts'
import { MHUB, watchTeacherContext } from '../../hub/hub-entry.ts'
import { watchClass } from '../../recording/class/watch.ts'
import { startPage } from '../../recording/start-page.tsx'
import { MFORM } from '../../shell/drafts/form-drafts.ts'
import { showFeedback } from '../../timing/motion/feedback.ts'
import { openPointsClass } from './class/opening.ts'
import { NoPoints, noteKeptJournal } from './screen/no-points.tsx'
import { PointsPage } from './screen/page.tsx'
import { createSession } from './session.ts'

const env = browserEnv()
const { page } = env
const place = document.getElementById('page') ?? document.body
const address = page.address()
/** What floats above the page takes longer to draw than all that the tap changes. */
const feedback = (card: Element, delta: number) =>
  afterDrawing(env.clock, () => showFeedback(env.clock, card, delta, false))

void startPage({ hub: MHUB, watchTeacher: watchTeacherContext, page, place }, (life) => {
  const opened = openPointsClass(life.config, address, MHUB.localDate())
  if (opened.state === 'open') {
    const session = createSession({ env, hub: MHUB, drafts: MFORM, life, opened })
    return <PointsPage session={session} hub={MHUB} address={address} feedback={feedback} />
  }
  // No session exists on this branch, so there are no taps to lose: the page always counts as
  // untouched, and a stale class is answered by loading the page again.
  watchClass({ page, hub: MHUB, life }, opened.place, { untouched: () => true, stale: () => page.reload() })
  return <NoPoints config={life.config} opened={opened} token={MHUB.navigationToken()} address={address} />
}).then(() => noteKeptJournal({ hub: MHUB, drafts: MFORM, address, place }))
