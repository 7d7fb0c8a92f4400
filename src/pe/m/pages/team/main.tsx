/*
 * Starts the team page in the browser, or sends the visitor to another address instead.
 * `entryTarget` decides that first, and only when it returns an empty text does `start` choose
 * between cloud and computer, open the channel and build the page from it. The result goes into
 * the `screen` signal, so a retry in the cloud can replace what is shown without another run of
 * `startPage`.
 */
import '../../../../kit/ui/page.ts'
import '../../timing/motion/motion.ts'
import { signal } from '@preact/signals'
import type { ComponentChild } from 'preact'
import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { PE_TEAM_CLOUD } from '../../../team-cloud/pe-team-cloud.ts'
import { MHUB, watchTeacherContext } from '../../hub/hub-entry.ts'
import { PageEnded, type PageLife } from '../../recording/page-life.ts'
import { startPage } from '../../recording/start-page.tsx'
import { isRestricted } from '../../shell/app/account-routing.ts'
import { MFORM } from '../../shell/drafts/form-drafts.ts'
import { followRemindersToTeam } from '../../shell/training-menu/reminder.ts'
import { openTiming, PE_SW } from '../../timing/stopwatch/stopwatch.ts'
import type { Channel } from './channel.ts'
import { openCloudChannel, reachesCloud } from './cloud/channel.ts'
import { isExpiry } from './cloud/link.ts'
import { asksForComputer, entryTarget } from './opening/address.ts'
import { placeOf } from './opening/place.ts'
import { isOpenRace, type Stopwatch } from './scores/race.ts'
import { CloudFailure, NoTeam, Reconnecting } from './screen/cards.tsx'
import { TeamPage } from './screen/page.tsx'
import { openComputerChannel } from './sending/computer-channel.ts'
import { createSession } from './session.ts'

const env = browserEnv()
const parts = { env, hub: MHUB, drafts: MFORM }
const stopwatch: Stopwatch = {
  // `openTiming.value` is read at each call, so the answer follows a race that starts or ends
  // later.
  isOpen: (keys, day) => isOpenRace(openTiming.value, keys, day),
  lastResult: PE_SW.lastResult,
}

/** One that the app gives to this page itself is new: when it is refused, a reload would only ask for the next. */
const foundSession = PE_TEAM_CLOUD.hasCloudSession()

/** Replaced when the teacher tries the cloud again. */
const screen = signal<ComponentChild>(null)
/**
 * Reading the signal while rendering subscribes the component, so assigning `screen.value` is
 * enough to redraw it.
 */
const Screen = () => <>{screen.value}</>

const target = entryTarget(env.page.address(), {
  restricted: isRestricted(env),
  hasCloudSession: PE_TEAM_CLOUD.hasCloudSession,
})
if (target) {
  Object.assign(globalThis, { __peTrainingRedirect: true })
  env.page.open(target, 'replace')
} else void start()

async function start(): Promise<void> {
  followRemindersToTeam(env)
  // The address is asked first: with `?mode=local` or a `task` the cloud is not even tried.
  const withoutComputer = !asksForComputer(env.page.address()) && (await reachesCloud(PE_TEAM_CLOUD))
  const place = document.getElementById('page') ?? document.body
  await startPage(
    { hub: MHUB, watchTeacher: watchTeacherContext, page: env.page, place, withoutComputer },
    async (life) => {
      // `openCloud` turns its failures into a card or a reload. A failure of the computer's
      // channel rejects this callback and is left to `startPage`.
      if (withoutComputer) await openCloud(life)
      else screen.value = screenOf(life, await openComputerChannel({ ...parts, life }))
      return <Screen />
    },
  )
}

async function openCloud(life: PageLife): Promise<void> {
  // This shows on a retry. On the first run `Screen` is returned only after this function has
  // ended.
  screen.value = <Reconnecting {...parts} />
  try {
    screen.value = screenOf(life, await openCloudChannel({ ...parts, life, cloud: PE_TEAM_CLOUD }))
  } catch (error) {
    if (error instanceof PageEnded || (isExpiry(error) && foundSession)) return env.page.reload()
    // Without a cloud session there is nothing to open the channel with, so the whole page starts
    // over.
    const retry = () => (PE_TEAM_CLOUD.hasCloudSession() ? void openCloud(life) : env.page.reload())
    screen.value = <CloudFailure {...parts} error={error} onRetry={retry} />
  }
}

/**
 * `placeOf` returns a text for an obstacle and an object for a place, hence the test by type. A
 * session that cannot be created ends on the same card as a blocked task.
 */
function screenOf(life: PageLife, channel: Channel): ComponentChild {
  const place = placeOf(env.page.address(), channel.teams, life.config)
  if (typeof place === 'string') return <NoTeam {...parts} channel={channel} obstacle={place} />
  const session = createSession({ ...parts, life, channel, stopwatch }, place)
  if (!session) return <NoTeam {...parts} channel={channel} obstacle="task blocked" />
  return <TeamPage session={session} hub={MHUB} />
}
