/*
 * Starts the page: startPage receives the hub and environment, and calls back with the page's life
 * to draw FinalPage from the parts that openFinalPage prepares. Once that start has resolved, the
 * exams kept on the phone may be added below a failed sign-in card.
 */
import '../../../../kit/ui/page.ts'
import { render } from 'preact'
import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { errorText } from '../../../../kit/text/error-text.ts'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import { MHUB, watchTeacherContext } from '../../hub/hub-entry.ts'
import { readClassAddress } from '../../recording/class/roster.ts'
import { startPage } from '../../recording/start-page.tsx'
import { MFORM } from '../../shell/drafts/form-drafts.ts'
import { openTiming } from '../../timing/stopwatch/stopwatch.ts'
import { openFinalPage } from './opening.ts'
import { FinalPage } from './page.tsx'
import { WorkspaceSection } from './workspace/screen/section.tsx'
import { createWorkspace } from './workspace/workspace.ts'

const env = browserEnv()
const place = document.getElementById('app') ?? document.body
/**
 * The list may be empty; arrival is then undefined and the page counts as not reloaded.
 */
const [arrival] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[]

void startPage({ hub: MHUB, watchTeacher: watchTeacherContext, page: env.page, place }, (life) => {
  const timing = () => openTiming.value
  const showTop = () => scrollTo(0, 0)
  const isReloaded = arrival?.type === 'reload'
  return (
    <FinalPage
      env={env}
      {...openFinalPage({ env, hub: MHUB, drafts: MFORM, life, timing, isReloaded, showTop })}
    />
  )
}).then(addWorkspaceToErrorCard)

/** The exams that the phone keeps by itself need neither roster nor computer. */
async function addWorkspaceToErrorCard(): Promise<void> {
  const address = env.page.address()
  if (!place.querySelector('.m-authfail') || address.searchParams.has('task')) return
  // A separate container outside place, so drawing or clearing the workspace leaves the card above
  // untouched.
  const below = document.body.appendChild(
    Object.assign(document.createElement('div'), { className: 'm-main' }),
  )
  try {
    // The account is verified before any exam is drawn; a failure goes to the notice below. The
    // watcher is set before drawing, so that the workspace is cleared when the teacher is gone.
    await MHUB.verifyNativeAccount()
    watchTeacherContext({ gone: () => render(null, below) })
    const { className } = readClassAddress(address)
    render(<WorkspaceSection workspace={createWorkspace({ env, hub: MHUB, className })} />, below)
  } catch (error) {
    render(<Notice>手机里期末考试暂不可打开：{errorText(error)}</Notice>, below)
  }
}
