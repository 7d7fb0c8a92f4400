/*
 * Starts the page on which the phone's own roster is edited. `startPage` hands over a `life`, from
 * which the session is built, and the page is drawn from that session.
 */
import '../../../../kit/ui/page.ts'
import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { ask } from '../../../../kit/ui/layers/question.tsx'
import { readersFor } from '../../../standard-file/readers.ts'
import { MHUB, watchTeacherContext } from '../../hub/hub-entry.ts'
import { keepSearchOfAddress } from '../../recording/class/roster-return.ts'
import { startPage } from '../../recording/start-page.tsx'
import { LocalRosterPage } from './page.tsx'
import { createSession } from './session.ts'

const env = browserEnv()
const place = document.getElementById('page') ?? document.body

void startPage({ hub: MHUB, watchTeacher: watchTeacherContext, page: env.page, place }, (life) => {
  const address = env.page.address()
  // The same test of `from` decides in page.tsx whether there is a way back to the roster.
  if (address.searchParams.get('from') === 'roster') keepSearchOfAddress(env, life.binding.formScope)
  const session = createSession({ env, hub: MHUB, life, readersFor, ask })
  return <LocalRosterPage session={session} address={address} token={MHUB.navigationToken()} />
}).then(() => {
  // Waits for `startPage` to finish.
  if (MHUB.connection().mode === 'local') MHUB.showState('本机模式', '')
})
