/*
 * Starts the student page. Once startPage hands over a life, the callback builds the hand-over and
 * the session on it and returns the view; session and view share one address object, read a single
 * time.
 */
import '../../../../kit/ui/page.ts'
import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { jpegFrom } from '../../../../kit/photo/jpeg.ts'
import { MHUB, watchTeacherContext } from '../../hub/hub-entry.ts'
import { keepSearchOfAddress } from '../../recording/class/roster-return.ts'
import { createHandOver } from '../../recording/sending/hand-over.ts'
import { startPage } from '../../recording/start-page.tsx'
import { StudentPage } from './page.tsx'
import { createSession } from './session.ts'

const env = browserEnv()
/**
 * Falls back to the body where the document has no element with the id page.
 */
const place = document.getElementById('page') ?? document.body

void startPage({ hub: MHUB, watchTeacher: watchTeacherContext, page: env.page, place }, (life) => {
  keepSearchOfAddress(env, life.binding.formScope)
  const address = env.page.address()
  const handOver = createHandOver(env, { hub: MHUB, life })
  const session = createSession({ life, address, handOver, makePhoto: jpegFrom })
  return <StudentPage session={session} address={address} token={MHUB.navigationToken()} />
})
