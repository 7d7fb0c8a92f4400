/*
 * Starts the class page in the browser and decides between the test and its replacement. Once the
 * configuration is there, the address is resolved to a class and lesson, a session is made if that
 * is certain, and the test is shown if the session has pupils.
 */
import '../../../../kit/ui/page.ts'
import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { MHUB, watchTeacherContext } from '../../hub/hub-entry.ts'
import { startPage } from '../../recording/start-page.tsx'
import { MFORM } from '../../shell/drafts/form-drafts.ts'
import { PE_M_NAV } from '../../shell/navigation/navigation.ts'
import { openTiming } from '../../timing/stopwatch/stopwatch.ts'
import { NoClassTest } from './no-class-test.tsx'
import { openTests } from './opening.ts'
import { ClassTestPage } from './page.tsx'
import { createSession } from './session.ts'

const env = browserEnv()
const place = document.getElementById('page') ?? document.body

void startPage({ hub: MHUB, watchTeacher: watchTeacherContext, page: env.page, place }, (life) => {
  const address = env.page.address()
  const opened = openTests(life.config, address, MHUB.localDate())
  // A lesson that is merely absent does not stop the test; one refused for another reason yields
  // no session, and the reason is shown instead.
  const certain = opened.state === 'open' && (opened.lesson.ok || opened.lesson.absent) ? opened : undefined
  const session =
    certain &&
    createSession({
      env,
      hub: MHUB,
      drafts: MFORM,
      life,
      opened: certain,
      timing: () => openTiming.value,
      forward: (to) => PE_M_NAV?.forward(to),
    })
  if (session && session.pupils.length > 0) {
    return <ClassTestPage session={session} roster={certain.roster} hub={MHUB} address={address} />
  }
  return <NoClassTest config={life.config} opened={opened} hub={MHUB} address={address} session={session} />
})
