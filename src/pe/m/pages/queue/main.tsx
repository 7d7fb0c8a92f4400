/*
 * Starts the line-up page in the browser. Once `startPage` hands over the page's life, the class
 * in the address is checked against its config. Only an open class gets a session and the full
 * page; any other outcome shows the refusal, so no session exists for a class in doubt.
 */
import '../../../../kit/ui/page.ts'
import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { jpegFrom } from '../../../../kit/photo/jpeg.ts'
import { tell } from '../../../../kit/ui/layers/question.tsx'
import { MHUB, watchTeacherContext } from '../../hub/hub-entry.ts'
import { readClassAddress } from '../../recording/class/roster.ts'
import { startPage } from '../../recording/start-page.tsx'
import { openLineUp } from './line-up-class.ts'
import { LineUpPage, NoLineUp } from './page.tsx'
import { createSession } from './session.ts'

const env = browserEnv()
const place = document.getElementById('page') ?? document.body

void startPage({ hub: MHUB, watchTeacher: watchTeacherContext, page: env.page, place }, (life) => {
  const [address, token] = [env.page.address(), MHUB.navigationToken()]
  const opened = openLineUp(life.config, readClassAddress(address))
  if (opened.state !== 'open') {
    return <NoLineUp config={life.config} opened={opened} address={address} token={token} />
  }
  const session = createSession({ env, hub: MHUB, life, group: opened.group, makePhoto: jpegFrom, tell })
  return <LineUpPage session={session} address={address} token={token} />
}).then(() => {
  // Waits for `startPage` to finish, and applies to a refused class as well.
  if (MHUB.connection().mode === 'local') MHUB.showState('本机模式', '')
})
