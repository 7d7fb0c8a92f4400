import { effect, untracked } from '@preact/signals'
import { attempt } from '../../../../kit/attempt.ts'
import { sameData } from '../../../../kit/text/canonical-text.ts'
import { isSessionGone } from './attendance/sessions.ts'
import type { Desk } from './desk.ts'
import type { Team } from './opening/teams.ts'
import { SESSION_GONE } from './work/arrival.ts'

const TOLD_MS = 6000

interface Upkeep {
  /** Work keeps the page where it is. */
  isBusy(): boolean
  /** Turns a page without work to the session that is on. */
  look(): void
}

/** Takes up in place what the computer changes of the shown team, between two submissions. The work stays. */
export function followTeam(desk: Desk, { isBusy, look }: Upkeep): void {
  const { channel, sheet, work, notice } = desk

  const takeUp = (team: Team) => {
    const { task, team: before } = sheet.peek()
    if (task || sameData(team, before)) return
    // On a full phone nothing can be put aside: the page goes on as it is.
    const news = attempt(() => sheet.peek().carryOver(team))
    if (news === undefined) return
    const isKept = isSessionGone(team, work.peek()) && isBusy()
    sheet.value = { ...sheet.peek(), team, ...(isKept && { opened: work.peek() }) }
    look()
    const isGone = isSessionGone(team, work.peek())
    if (news || isGone || notice.peek() === SESSION_GONE) notice.value = news || (isGone ? SESSION_GONE : '')
    // The notice stands at the top, and results may just have left the list under the thumb.
    if (news) desk.say('warn', news, { ms: TOLD_MS })
  }

  effect(() => {
    const team = channel.teams.find(({ id }) => id === sheet.peek().team.id)
    if (!desk.submitting.value && team) untracked(() => takeUp(team))
  })
}
