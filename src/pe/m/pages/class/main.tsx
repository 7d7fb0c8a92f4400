import '../../../../kit/ui/page.css'
import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { MHUB, watchTeacherContext } from '../../hub/hub-entry.ts'
import { openClass } from '../../recording/class-opening.ts'
import { startPage } from '../../recording/start-page.tsx'
import { resolveScope } from '../../score-entry/class-scope/resolve.ts'
import { MFORM } from '../../shell/drafts/form-drafts.ts'
import { PE_M_NAV } from '../../shell/navigation/navigation.ts'
import { ClassTestPage } from './page.tsx'
import { createSession } from './session.ts'

const env = browserEnv()
const place = document.getElementById('page') ?? document.body

void startPage({ hub: MHUB, watchTeacher: watchTeacherContext, page: env.page, place }, async (life) => {
  const address = env.page.address()
  const opened = openClass(life.config, address, MHUB.localDate(), resolveScope)
  const certain = opened.state === 'open' && (opened.lesson.ok || opened.lesson.absent) ? opened : undefined
  const forward = (to: string) => PE_M_NAV?.forward(to)
  const session = certain && createSession({ env, hub: MHUB, drafts: MFORM, life, opened: certain, forward })
  if (session && session.pupils.length > 0) {
    return <ClassTestPage {...{ session, hub: MHUB, address }} roster={certain.roster} />
  }
  const { NoClassTest } = await import('./no-class-test.tsx')
  return <NoClassTest {...{ opened, address, session }} config={life.config} hub={MHUB} />
})
