/*
 * Starts the roll call page: startPage gets the element to draw into and a callback, which opens
 * the class from the configuration, the address and today's date. An open class with students gets
 * a session with a RollCallPage around it; every other outcome goes to NoRollCall together with
 * the opened result.
 */
import '../../../../kit/ui/page.ts'
import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { MHUB, watchTeacherContext } from '../../hub/hub-entry.ts'
import { openClass } from '../../recording/class/opening.ts'
import { startPage } from '../../recording/start-page.tsx'
import { resolveScope } from '../../score-entry/class-scope/resolve.ts'
import { MFORM } from '../../shell/drafts/form-drafts.ts'
import { PE_M_NAV } from '../../shell/navigation/navigation.ts'
import { NoRollCall } from './no-roll-call.tsx'
import { RollCallPage } from './page.tsx'
import { createSession } from './session.ts'

const env = browserEnv()
const place = document.getElementById('page') ?? document.body

void startPage({ hub: MHUB, watchTeacher: watchTeacherContext, page: env.page, place }, (life) => {
  const address = env.page.address()
  const opened = openClass(life.config, address, MHUB.localDate(), resolveScope)
  // An open class with an empty roster also ends in NoRollCall, so a session has at least one
  // student.
  if (opened.state === 'open' && opened.roster.students.length > 0) {
    // Without PE_M_NAV nobody is told of the address, but nothing throws.
    const forward = (to: string) => PE_M_NAV?.forward(to)
    const session = createSession({ env, hub: MHUB, drafts: MFORM, life, opened, forward })
    return <RollCallPage session={session} roster={opened.roster} hub={MHUB} address={address} />
  }
  return <NoRollCall config={life.config} opened={opened} hub={MHUB} address={address} />
})
