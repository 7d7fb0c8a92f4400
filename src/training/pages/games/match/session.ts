import { effect, type ReadonlySignal } from '@preact/signals'
import type { Stop } from '../../../../kit/env/env.ts'
import type { MatchRecord, MatchSide } from '../../../api/endpoints/matches.ts'
import { isUnanswered } from '../../../api/errors.ts'
import { type Current, isSameOwner, type TrainingOwner } from '../../../identity/people.ts'
import type { PageServices } from '../../../page-kit/services.ts'
import { createLoadSlot, createWriteSlot, type Loaded } from '../../../page-kit/slots.ts'
import { toldCalls } from '../calls.ts'
import { statLabel } from '../stat-labels.ts'
import { type Court, createCourt } from './court.ts'
import { createPlayTimeTracker } from './play-time.ts'

/** One match as the cloud has it. Nothing is counted here: each change is followed by a read. */
export interface MatchSession {
  match: ReadonlySignal<Loaded<MatchRecord | undefined>>
  court: Court
  adding: ReadonlySignal<boolean>
  load(): Promise<void>
  /**
   * Runs while the match is on the screen: after a read without a network it reads again until the cloud answers. What
   * was sent before may have been counted, and a coach who does not see that taps again.
   */
  keepReading(): Stop
  /** Every call is one event, also while others are on their way. */
  record(athleteId: string, statKey: string): Promise<void>
  undo(athleteId: string, statKey: string): Promise<void>
  /** Whether all have joined; the first failure stops the run. */
  addPlayers(athleteIds: readonly string[], side: MatchSide): Promise<boolean>
  /** Sends a player on, or takes them off. */
  substitute(athleteId: string): Promise<void>
  settleEveryone(): Promise<void>
  /** The vault has opened under the page, or another app or a dark screen covers the page or no longer does. */
  resume(): Promise<void>
  end(): Promise<void>
}

const TAKEN_OFF = '已换下并累计时长'
const READ_AGAIN_MS = 2000

type Services = Pick<PageServices, 'env' | 'identity' | 'vault' | 'outbox' | 'matchesApi' | 'overlays'>

export function createMatchSession(
  services: Services,
  owner: TrainingOwner,
  matchId: string,
  current: Current,
): MatchSession {
  const { env, identity, matchesApi, overlays } = services
  const { send } = toldCalls(overlays, current)
  const reads = createLoadSlot<MatchRecord | undefined>(current)
  const additions = createWriteSlot(current)
  // A renewed link opens the page anew while it settles the clocks: whoever coaches must hear of them all the same.
  const sameCoach = () => isSameOwner(identity.linkedTeacher(), owner)
  const court = createCourt(services, createPlayTimeTracker(services, owner, matchId), sameCoach)
  const playing = () => [...court.onCourt.peek().keys()]
  const allOf = (settled: readonly boolean[]) => settled.length > 0 && settled.every(Boolean)
  const load = () =>
    reads.load((wanted) => toldCalls(overlays, wanted).read(matchesApi.detail(matchId), '加载失败'))
  /** After a failure, whose words stay: what was sent may have been counted. */
  const loadSilently = () =>
    reads.load(() => toldCalls(overlays, () => false).read(matchesApi.detail(matchId), '加载失败'))

  return {
    match: reads.state,
    court,
    adding: additions.busy,
    load,
    // Every read that begins is a new state and ends the wait, so a tap's own read never has a second one behind it.
    keepReading: () =>
      effect(() => {
        const { value, error } = reads.state.value
        return value && isUnanswered(error) ? env.clock.after(READ_AGAIN_MS, loadSilently) : undefined
      }),
    async record(athleteId, statKey) {
      const counted = await send(matchesApi.addEvent(matchId, athleteId, statKey), '记录失败')
      await (counted ? load() : loadSilently())
    },
    async undo(athleteId, statKey) {
      if (!(await send(matchesApi.undoEvent(matchId, athleteId, statKey), '撤销失败'))) return loadSilently()
      await load()
      if (current()) overlays.toast(`已撤销一笔${statLabel(statKey)}`)
    },
    async addPlayers(athleteIds, side) {
      const outcome = await additions.run(async () => {
        for (const athleteId of athleteIds) {
          if (!(await send(matchesApi.addMember(matchId, athleteId, side), '加入失败'))) return false
        }
        void load()
        return true
      })
      return outcome?.ok === true && outcome.value
    },
    async substitute(athleteId) {
      if (reads.state.peek().value?.status !== 'live') return overlays.toast('比赛已结束，不能再累计出场时间')
      if (!court.onCourt.peek().has(athleteId)) return court.sendOn(athleteId)
      if (await court.settlePlayer(athleteId)) {
        if (sameCoach()) overlays.toast(TAKEN_OFF)
        return load()
      }
      return loadSilently()
    },
    async settleEveryone() {
      const settled = await Promise.all(playing().map(court.settlePlayer))
      if (allOf(settled)) await load()
    },
    async resume() {
      if (!allOf(await court.resume())) return
      if (sameCoach()) overlays.toast(TAKEN_OFF)
      await load()
    },
    async end() {
      const agreed = await overlays.confirm({
        title: '结束比赛',
        content: '结束后本场不再实时记分（数据保留可看）。在场球员将先结算出场时间。',
        confirmText: '结束',
      })
      if (!agreed || !current()) return
      const ended =
        (await court.settleMatch()) && current() && (await send(matchesApi.end(matchId), '操作失败'))
      await (ended ? load() : loadSilently())
    },
  }
}
