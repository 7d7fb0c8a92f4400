/*
 * Starts the entrance page for the class named in the address. Once startPage hands over the
 * page's life and config, openExam settles either an exam or a reason why there is none. A reason
 * goes to NoExamPage, while an exam becomes a session that EntrancePage draws. Both pages can
 * change the region, which takes effect by storing the choice and reloading, so the exam is
 * decided afresh at each start.
 */
import '../../../../kit/ui/page.ts'
import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { createCatalogue } from '../../../entrance/catalogue/catalogue.ts'
import { MHUB, watchTeacherContext } from '../../hub/hub-entry.ts'
import { startPage } from '../../recording/start-page.tsx'
import type { ScorePlace } from '../../score-page/frame.tsx'
import { MFORM } from '../../shell/drafts/form-drafts.ts'
import { openTiming } from '../../timing/stopwatch/stopwatch.ts'
import { NoExamPage } from './opening/cards.tsx'
import { openExam } from './opening/exam.ts'
import { readRegionOverride, writeRegionOverride } from './opening/region-override.ts'
import { askForRegion } from './opening/region-picker.ts'
import type { StandardChoice } from './opening/standard-choice.ts'
import { EntrancePage } from './page.tsx'
import { tidyDrafts } from './records/tidy.ts'
import { createSession } from './session.ts'
import { draftId } from './work/draft.ts'

const env = browserEnv()
const address = env.page.address()
const catalogue = createCatalogue({ store: env.local })
const year = new Date(env.clock.now()).getFullYear()

async function changeRegion({ standard }: StandardChoice): Promise<void> {
  const chosen = await askForRegion({ hub: MHUB, catalogue, year }, standard)
  if (!chosen) return
  // The choice has to be stored before the reload, because it is read back only while the page
  // starts.
  writeRegionOverride(env.local, address, chosen)
  env.page.reload()
}

const root = document.getElementById('page') ?? document.body

void startPage({ hub: MHUB, watchTeacher: watchTeacherContext, page: env.page, place: root }, (life) => {
  const { config } = life
  const world = { env, hub: MHUB, drafts: MFORM, life }
  const place: ScorePlace = { domain: 'entrance', hub: MHUB, config, address }
  const opened = openExam(config, address, {
    catalogue,
    year,
    override: readRegionOverride(env.local, address),
  })
  // Runs on both paths and before the session exists; without an open exam there is no draft id to
  // pass.
  tidyDrafts(world, opened.state === 'open' ? draftId(opened.exam) : undefined)
  if (opened.state !== 'open') return <NoExamPage place={place} why={opened} changeRegion={changeRegion} />

  const { exam } = opened
  // Passed as a function, so the session reads the stopwatch's current value at each call, not the
  // one held at start.
  const session = createSession({ ...world, exam, timing: () => openTiming.value })
  return (
    <EntrancePage
      env={env}
      session={session}
      place={{ ...place, roster: exam.roster, underTask: exam.task !== undefined, guard: session.guard }}
      changeRegion={() => void changeRegion(exam)}
    />
  )
})
