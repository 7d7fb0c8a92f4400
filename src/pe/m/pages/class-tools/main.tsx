/*
 * Starts the class tools page. The start routine receives the hub with this page's own handler for
 * refused access, and then calls back with the life of the page, from which the session and the
 * view are built.
 */
import '../../../../kit/ui/page.ts'
import { render } from 'preact'
import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { onDemand } from '../../../../kit/on-demand.ts'
import { ask } from '../../../../kit/ui/layers/question.tsx'
import { MHUB, watchTeacherContext } from '../../hub/hub-entry.ts'
import { startPage } from '../../recording/start-page.tsx'
import { PE_CONFIG_REFRESH } from '../../shell/config-refresh/config-refresh.tsx'
import { NoRoster, ToolsPage } from './page.tsx'
import { createSession } from './session.ts'

const env = browserEnv()
const place = document.getElementById('page') ?? document.body
/**
 * The questions are imported when first asked for, so they do not weigh on the opening of the
 * page.
 */
const bank = onDemand('题库', async () => (await import('../../../quiz/question-bank.ts')).PE_QUIZ_QUESTIONS)

const handleAuthError = (main?: Element | null) => (error: unknown) =>
  render(
    <NoRoster error={error} address={env.page.address()} token={MHUB.navigationToken()} />,
    main ?? place,
  )

void startPage(
  { hub: { ...MHUB, handleAuthError }, watchTeacher: watchTeacherContext, page: env.page, place },
  (life) => {
    const session = createSession({ env, hub: MHUB, life, bank, ask })
    // Put off until this callback has returned its view. The bank is fetched ahead of any quiz so
    // that its categories can be offered; a failure there ends up in the quiz's own trouble text.
    env.clock.after(0, () => {
      PE_CONFIG_REFRESH.mount(life.config, { guard: session.refreshGuard })
      void session.quiz.fetchBank()
    })
    return <ToolsPage session={session} address={env.page.address()} token={MHUB.navigationToken()} />
  },
)
