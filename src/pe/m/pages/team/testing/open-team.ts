import { createTeamCloud } from '../../../../team-cloud/create-team-cloud.ts'
import type { SheetAction } from '../../../hub/mhub-api.ts'
import { openAnyPage, type World } from '../../../recording/testing/open-recording.ts'
import type { Channel } from '../channel.ts'
import { openCloudChannel } from '../cloud/channel.ts'
import { placeOf } from '../opening/place.ts'
import { openComputerChannel } from '../sending/computer-channel.ts'
import { createSession } from '../session.ts'

export const PAGE = 'https://localhost/pe/m/team.html'

type Opened = Awaited<ReturnType<typeof openAnyPage>>

/** The page for the computer, in a tab of its own. */
export async function openTeam(world: World, search = '?mode=local') {
  const { tab, parts } = await openAnyPage(world, PAGE + search)
  const life = { ...parts.life, config: await world.run(parts.hub.getConfig(true)) }
  const channel = await world.run(openComputerChannel({ ...parts, life }))
  parts.hub.mountChrome()
  return pageOver({ tab, parts: { ...parts, life } }, channel)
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
  cloud.setSession(token, school, 0, 'a1')
  const channel = await openCloudChannel({ ...opened.parts, cloud })
  const events = channel.events.filter((event) => !without.includes(event))
  return { ...pageOver(opened, { ...channel, events }), cloud }
}

function pageOver({ tab, parts }: Opened, channel: Channel) {
  const place = placeOf(tab.env.page.address(), channel.teams, parts.life.config)
  const stopwatch = { isOpen: () => false, lastResult: () => null }
  const questions: string[] = []
  const hub = {
    async sheet(_: string, [first]: readonly SheetAction[]) {
      questions.push(first?.hint ?? '')
      return 'all'
    },
  }
  const session = typeof place !== 'string' && createSession({ ...parts, hub, channel, stopwatch }, place)
  if (!session) throw new Error(String(place))
  const member = (at: number) => {
    const found = session.sheet.value.team.members[at]
    if (!found) throw new Error('There are fewer members')
    return found
  }
  return {
    tab,
    session,
    member,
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
