/*
 * Starts the fitness page in the browser and hands it the environment, hub, drafts and page life.
 */
import '../../../../kit/ui/page.ts'
import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { MHUB, watchTeacherContext } from '../../hub/hub-entry.ts'
import { startPage } from '../../recording/start-page.tsx'
import { MFORM } from '../../shell/drafts/form-drafts.ts'
import { FitnessPage } from './screen/page.tsx'

const env = browserEnv()
/**
 * Without a `page` element the body takes its place.
 */
const place = document.getElementById('page') ?? document.body

void startPage({ hub: MHUB, watchTeacher: watchTeacherContext, page: env.page, place }, (life) => (
  <FitnessPage env={env} hub={MHUB} drafts={MFORM} life={life} />
))
