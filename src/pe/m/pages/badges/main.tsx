/*
 * Starts the badge page: it checks the teacher's account, opens a commerce session on the same
 * cloud, builds the wall from both and draws it. The page is rendered before the wall starts, so
 * the reading state is on screen while the account is still being checked.
 */
import { render } from 'preact'
import '../../../../kit/ui/page.ts'
import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { publish } from '../../../../kit/publish.ts'
import { PE_TEAM_CLOUD } from '../../../team-cloud/pe-team-cloud.ts'
// The way back leads through the pages that the teacher came by.
import '../../shell/navigation/navigation.ts'
import { checkAccount } from './account-check.ts'
import { createCommerceSession } from './commerce-session.ts'
import { Page } from './page.tsx'
import { createWall } from './wall.ts'

const env = browserEnv()
const account = checkAccount(env, PE_TEAM_CLOUD)
publish('PE_BADGE_ACCOUNT_READY', account.ready)
publish('PE_BADGE_VERIFY_SESSION', account.verifySession)
const wall = createWall(publish('PE_COMMERCE_SESSION', createCommerceSession(PE_TEAM_CLOUD)), account)

render(<Page wall={wall} startAfresh={env.page.reload} />, document.getElementById('page') ?? document.body)
void wall.start().then(() => performance.mark('usable'))
