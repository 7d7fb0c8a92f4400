/*
 * Starts the classroom page: the callback given to startPage narrows the loaded config to one
 * class, using the address's query and the hub's local date, and renders the result, which may be
 * undefined.
 */
import '../../../../kit/ui/page.ts'
import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { MHUB, watchTeacherContext } from '../../hub/hub-entry.ts'
import { startPage } from '../../recording/start-page.tsx'
import { overviewOf } from './overview.ts'
import { ClassroomPage } from './page.tsx'

const env = browserEnv()
const place = document.getElementById('page') ?? document.body

void startPage({ hub: MHUB, watchTeacher: watchTeacherContext, page: env.page, place }, (life) => {
  const overview = overviewOf(life.config, env.page.address().searchParams, MHUB.localDate())
  return <ClassroomPage overview={overview} address={env.page.address()} token={MHUB.navigationToken()} />
})
