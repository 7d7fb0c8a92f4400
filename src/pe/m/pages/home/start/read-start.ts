import type { WatchTeacherContext } from '../../../hub/account/teacher-context.ts'
import { HubError } from '../../../hub/hub-error.ts'
import type { AccountIdentity } from '../../../hub/records.ts'
import { isAppOrigin } from '../../../shell/app/origin.ts'
import type { HomeStart } from '../context.ts'
import { type HomeParts, isSameTeacher } from '../create-home.ts'
import type { Startup } from './stages.ts'

type Parts = Pick<HomeParts, 'env' | 'hub'>

/**
 * What the page is drawn from. Throws when account, pairing or configuration cannot be had. A glance at another app
 * breaks the reading off; it begins anew when the same teacher is back.
 */
export async function readStart(
  { watchTeacher, ...parts }: Parts & { watchTeacher: WatchTeacherContext },
  startup: Startup,
  account: AccountIdentity | undefined,
): Promise<HomeStart> {
  parts.hub.setAccountScope(account ?? null)
  let wasAway = false
  const teacher = watchTeacher({
    returned() {
      wasAway = true
    },
  })
  const attempt = async (): Promise<HomeStart> => {
    wasAway = false
    try {
      return await read(parts, startup, account)
    } catch (error) {
      if ((await teacher.same()) && wasAway) return attempt()
      throw error
    }
  }
  return attempt().finally(teacher.stop)
}

async function read(
  { env, hub }: Parts,
  startup: Startup,
  account: AccountIdentity | undefined,
): Promise<HomeStart> {
  if (account) {
    await hub.verifyNativeAccount()
    startup.verified = Math.round(env.clock.monotonic())
  }
  const android = env.app()?.platform() === 'android'
  const context = {
    account,
    destination: account ? hub.draftScope() : '',
    pairBinding: account ? await hub.stablePairBinding() : null,
  }
  // What the phone has is shown at once; whether the computer knows better is asked afterwards.
  const config = account && android ? hub.homeInitialConfig() : await hub.getConfigFast()
  startup.config = Math.round(env.clock.monotonic())
  const start: HomeStart = {
    ...context,
    config,
    fromCopy: hub.connection().mode === 'cached',
    inApp: isAppOrigin(env.page.address()),
    android,
  }
  if (!isSameTeacher(hub, start)) throw new HubError('教师账号、学校或电脑已切换，请重新核对当前账号。')
  return start
}
