/*
 * Starts the page and wires its parts together. startPage hands over the life of the page, from
 * which the school, the box and the lookup are built once; QuickPage only receives them. When the
 * start has succeeded, the hub is told to show its state.
 */
import '../../../../kit/ui/page.ts'
import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { createCatalogue } from '../../../entrance/catalogue/catalogue.ts'
import { MHUB, watchTeacherContext, withOutboxStorage } from '../../hub/hub-entry.ts'
import { startPage } from '../../recording/start-page.tsx'
import { PE_PINYIN } from '../../score-entry/pinyin/pinyin.ts'
import { PE_M_NAV } from '../../shell/navigation/navigation.ts'
import { createBox } from './box/box.ts'
import { createLookup } from './lookup/lookup.ts'
import { QuickPage } from './page.tsx'
import { createSchool } from './school.ts'

const env = browserEnv()
const place = document.getElementById('page') ?? document.body

void startPage({ hub: MHUB, watchTeacher: watchTeacherContext, page: env.page, place }, (life) => {
  const school = createSchool(env, life.config)
  // Gets the same school as the page below, so both work for one class.
  const box = createBox({
    env,
    hub: MHUB,
    life,
    school,
    pinyin: PE_PINYIN,
    withOutboxStorage,
    // Looked up at the moment of the call; without a navigation nothing happens.
    forward: (to) => PE_M_NAV?.forward(to),
  })
  const lookup = createLookup(env, createCatalogue())
  // Deferred, so that this callback can return the page before the box starts.
  env.clock.after(0, box.start)
  return <QuickPage box={box} school={school} lookup={lookup} hub={MHUB} address={env.page.address()} />
}).then(() => MHUB.showState('本机速查', 'ok'))
