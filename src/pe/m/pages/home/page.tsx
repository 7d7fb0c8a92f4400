import { render } from 'preact'
import type { Stop } from '../../../../kit/env/env.ts'
import { HubError } from '../../hub/hub-error.ts'
import type { AccountIdentity } from '../../hub/records.ts'
import { giveInterrupted } from '../../recording/sending/outgoing.ts'
import { isAppOrigin } from '../../shell/app/origin.ts'
import type { HomeStart } from './context.ts'
import { createHome, type HomeParts, isSameTeacher } from './create-home.ts'
import { HomeFrame } from './frame/frame.tsx'
import { followFirstVisits } from './start/first-visits.ts'
import { type Startup, startupText } from './start/stages.ts'

/** The teacher's first tap comes before anything that can wait. */
const FIRST_TAP_MS = 300

/** What the page is drawn from. Throws when account, pairing or configuration cannot be had. */
export async function readStart(
  { env, hub }: HomeParts,
  startup: Startup,
  account: AccountIdentity | undefined,
): Promise<HomeStart> {
  hub.setAccountScope(account ?? null)
  if (account) {
    await hub.verifyNativeAccount()
    startup.verified = Math.round(env.clock.monotonic())
  }
  const android = env.app()?.platform() === 'android'
  const context = {
    account,
    destination: account ? hub.draftScope() : '',
    generation: account ? hub.accountGeneration() : -1,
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

/** Draws the home page, and gives the way to take it down again. */
export function startHome(
  { place, ...parts }: HomeParts & { place: Element },
  startup: Startup,
  start: HomeStart,
): Stop {
  const { env, hub } = parts
  const home = createHome(parts, start)
  home.open()
  render(<HomeFrame home={home} />, place)
  performance.mark('usable')
  home.startupNote.value = startupText(startup, Math.round(env.clock.monotonic()))
  const stops = [
    env.clock.after(0, hub.mountChrome),
    env.clock.after(FIRST_TAP_MS, () => {
      home.follow()
      void giveInterrupted(env, hub)
      stops.push(followFirstVisits(home.context))
    }),
    home.stop,
  ]
  return () => {
    for (const stop of stops) stop()
  }
}
