import { effect, untracked } from '@preact/signals'
import { attempt } from '../../../../kit/attempt.ts'
import { sameData } from '../../../../kit/text/canonical-text.ts'
import { isSessionGone } from './attendance/sessions.ts'
import type { Desk } from './desk.ts'
import type { Team } from './opening/teams.ts'

const TOLD_MS = 6000

interface Upkeep {
  /** Work keeps the page where it is. */
  isBusy(): boolean
  /** Turns a page without work to the session that is on. */
  look(): void
}

/** Takes up in place what the computer changes of the shown team, between two submissions. The work stays. */
export function followTeam(desk: Desk, { isBusy, look }: Upkeep): void {
  const { channel, sheet, work } = desk

  const takeUp = (team: Team) => {
    const { task, team: before } = sheet.peek()
    if (task || sameData(team, before)) return
    // On a full phone nothing can be put aside: the page goes on as it is.
    const news = attempt(() => sheet.peek().carryOver(team))
    if (news === undefined) return
    const isKept = isSessionGone(team, work.peek()) && isBusy()
    sheet.value = { ...sheet.peek(), team, ...(isKept && { opened: work.peek() }) }
    look()
    if (!news) return
    desk.found.value = news
    // That stands at the top, and results may just have left the list under the thumb.
    desk.say('warn', '队员名单有变化，请看上方说明', { ms: TOLD_MS })
  }

  effect(() => {
    const team = channel.teams.find(({ id }) => id === sheet.peek().team.id)
    if (!desk.submitting.value && team) untracked(() => takeUp(team))
  })
}
