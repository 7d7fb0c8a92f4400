import '../../../../kit/ui/page.ts'
import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { ask } from '../../../../kit/ui/layers/question.tsx'
import { MHUB, watchTeacherContext } from '../../hub/hub-entry.ts'
import { startPage } from '../../recording/start-page.tsx'
import { MFORM } from '../../shell/drafts/form-drafts.ts'
import { NotePage } from './page.tsx'
import { createSession } from './session.ts'

const env = browserEnv()
const place = document.getElementById('page') ?? document.body

void startPage({ hub: MHUB, watchTeacher: watchTeacherContext, page: env.page, place }, (life) => {
  const session = createSession({ env, hub: MHUB, drafts: MFORM, life, ask })
  return (
    <NotePage session={session} life={life} address={env.page.address()} token={MHUB.navigationToken()} />
  )
})
