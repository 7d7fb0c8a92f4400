import '../../../../kit/ui/page.ts'
import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { MHUB } from '../../hub/hub-entry.ts'
import { isRestricted } from '../../shell/app/account-routing.ts'
import { isAppOrigin } from '../../shell/app/origin.ts'
// Its links lead back through the pages that the teacher came by.
import '../../shell/navigation/navigation.ts'
import { PE_TRAINING_MENU } from '../../shell/training-menu/training-menu.tsx'

const env = browserEnv()
const inApp = isAppOrigin(env.page.address())

if (inApp && !isRestricted(env)) env.page.open('index.html?tab=training', 'replace')
else draw()

function draw(): void {
  const page = document.getElementById('page')
  if (!page) return
  const role = env.local.get('pe-app-active-role')
  page.innerHTML = MHUB.shell('', '训练', PE_TRAINING_MENU.render({ inApp, role, local: !inApp }))
  MHUB.showState('训练服务')
  if (env.page.address().hash === '#growth') showGrowth()
}

/** Addresses of earlier versions lead to the athletes and their results. */
function showGrowth(): void {
  const group = document.getElementById('growth')
  group?.closest('details')?.setAttribute('open', '')
  group?.scrollIntoView()
}
