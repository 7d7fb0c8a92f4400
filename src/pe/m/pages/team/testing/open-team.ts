import { computed, signal } from '@preact/signals'
import { testCloud } from '../../../../../../stand-ins/cloud/testing.ts'
import { marks } from '../../../../../../stand-ins/cloud/training/tables.ts'
import { CLOUD_API } from '../../../../../kit/cloud-api.ts'
import { cloudDay, DAY_MS } from '../../../../../kit/time/cloud-days.ts'
import { createTeamCloud } from '../../../../team-cloud/create-team-cloud.ts'
import type { SheetAction } from '../../../hub/mhub-api.ts'
import { openAnyPage, pairedPhone, type World } from '../../../recording/testing/open-recording.ts'
import { createSharedStopwatch, type SharedStopwatch } from '../../../timing/stopwatch/shared.ts'
import type { Channel } from '../channel.ts'
import { openCloudChannel } from '../cloud/channel.ts'
import { placeOf } from '../opening/place.ts'
import { isOpenRace, type Stopwatch } from '../scores/race.ts'
import { openComputerChannel } from '../sending/computer-channel.ts'
import { createSession } from '../session.ts'

export const PAGE = 'https://localhost/pe/m/team.html'

type Opened = Awaited<ReturnType<typeof openAnyPage>>

/** The page for the computer, in a tab of its own. */
export async function openTeam(world: World, search = '?mode=local') {
  const { tab, parts } = await openAnyPage(world, PAGE + search)
  // The channel reads its teams from `life.config`, so the configuration is fetched first. The
  // page is given the same `life`, and its place is thus found in the same configuration.
  const life = { ...parts.life, config: await world.run(parts.hub.getConfig(true)) }
  const channel = await world.run(openComputerChannel({ ...parts, life }))
  parts.hub.mountChrome()
  return pageOver({ tab, parts: { ...parts, life } }, channel)
}

/** A phone at nine in the morning, on a day that the cloud has no marks of yet. */
export async function coach() {
  const cloud = await testCloud()
  // Nine o'clock at UTC+8, two days before the present cloud day. If that day is the 10th, the
  // phone stands at 09:00 on the 8th.
  const now = Date.parse(`${cloudDay(Date.now() - 2 * DAY_MS)}T09:00:00+08:00`)
  cloud.withWorld(({ db }) => db(marks).removeWhere(() => true))
  const world = await pairedPhone({
    now,
    fetch: (url, init) => fetch(url.replace(CLOUD_API, cloud.origin), init),
  })
  const token = cloud.control.tokenFor()
  return {
    world,
    cloud,
    control: cloud.control,
    open: (signing?: CloudSigning) => openCloudTeam(world, token, signing),
    stored: () => cloud.withWorld(({ db }) => db(marks).all()),
    // Counts the requests whose address contains "batch", as sent by the phone up to this call.
    posts: () => world.phone.network.sent.filter(({ url }) => url.includes('batch')).length,
  }
}

interface CloudSigning {
  /** Events that the cloud does not take today. */
  without?: string[]
  school?: string
}

/** The page for the cloud, signed in with this token. */
export async function openCloudTeam(
  world: World,
  token: string,
  { without = [], school = 's1' }: CloudSigning = {},
) {
  const opened = await openAnyPage(world, PAGE)
  const cloud = createTeamCloud({ ...opened.tab.env, app: () => undefined })
  // Signed in before the channel opens, as opening it may already need the session.
  cloud.setSession(token, school, 0, 'a1')
  const channel = await openCloudChannel({ ...opened.parts, cloud })
  // The events are narrowed on a copy of the channel, which `pageOver` is then given.
  const events = channel.events.filter((event) => !without.includes(event))
  return { ...pageOver(opened, { ...channel, events }), cloud }
}

/** As the page sees it: a race that has just ended is open until its time is taken. */
function followOpen(watch: SharedStopwatch): Pick<Stopwatch, 'isOpen'> {
  // The stopwatch is no signal, so a counter stands in for it. Reading the counter inside
  // `computed` makes the running race be looked up again after each change; without that read the
  // first answer would stay.
  const changes = signal(0)
  watch.onChange(() => changes.value++)
  const timing = computed(() => {
    changes.value
    return watch.running()
  })
  return { isOpen: (keys, day) => isOpenRace(timing.value, keys, day) }
}

function pageOver({ tab, parts }: Opened, channel: Channel) {
  const place = placeOf(tab.env.page.address(), channel.teams, parts.life.config)
  const watch = createSharedStopwatch({ env: tab.env, hub: () => parts.hub, haptic: () => undefined })
  const stopwatch = { ...followOpen(watch), lastResult: watch.lastResult }
  const questions: string[] = []
  // Answers in the teacher's place: `clear` where that is offered, otherwise `all`. The hint is
  // kept, so a test can check what was asked.
  const hub = {
    async sheet(_: string, actions: readonly SheetAction[]) {
      questions.push(actions[0]?.hint ?? '')
      return actions.some(({ k }) => k === 'clear') ? 'clear' : 'all'
    },
  }
  // `placeOf` returns a string when there is no place to open, and that string becomes the error.
  // A session that could not be created ends the same way.
  const session = typeof place !== 'string' && createSession({ ...parts, hub, channel, stopwatch }, place)
  if (!session) throw new Error(String(place))
  const member = (at: number) => {
    const found = session.sheet.value.team.members[at]
    if (!found) throw new Error('There are fewer members')
    return found
  }
  const { timingKey, startRace, applyStopwatchTime } = session.times
  // Binds the stopwatch to the event shown at this moment. It has to run again before a race,
  // because `timingKey` may have changed since the page opened.
  const unfold = () =>
    watch.serve({
      key: timingKey.value,
      beforeStart: startRace,
      onStop: (ms, _, race) => applyStopwatchTime(ms, race),
    })
  unfold()
  return {
    tab,
    session,
    watch,
    member,
    /** Starts a race of the shown event. */
    race() {
      unfold()
      watch.start('', timingKey.value)
    },
    // Goes the way of a typed score: the member is chosen, the text typed and the score added to
    // the pending rows. `rows` then shows the text as it was typed.
    enter(at: number, text: string) {
      session.editor.selectMember(member(at))
      session.editor.type(text)
      session.editor.useScore()
    },
    rows: () => session.editor.list.value.pending.map(({ rawInput }) => rawInput),
    /** What stood under the question whether all are present. */
    questions,
    said: () => session.message.value?.text,
    aside: () => tab.env.local.keys().filter((key) => key.includes(':team-aside:')).length,
  }
}
