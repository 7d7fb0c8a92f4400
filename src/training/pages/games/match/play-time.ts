import * as v from 'valibot'
import { parseJson } from '../../../../kit/plain-data.ts'
import { randomDigits } from '../../../api/operation-ids.ts'
import { apiPath } from '../../../api/paths.ts'
import type { Training } from '../../../create-training.ts'
import { isSameOwner, type TrainingOwner } from '../../../identity/people.ts'
import type { Receipt, RecordIntent } from '../../../records/intent.ts'
import { vaultKey } from '../../../vault/keys.ts'

/** The stints of one match. Each is a clock in the vault, until the outbox has its length. */
export interface PlayTimeTracker {
  /** When each player on court went on. */
  active(): Map<string, number>
  /** The clock has ended with the vault, or in a long absence, and nobody has settled it. */
  wasCutOff(athleteId: string): boolean
  /** Tells the clocks whether the coach can see them. They run on in any case, but not for hours. */
  setSeen(seen: boolean): void
  /** Gives the instant of the start. */
  start(athleteId: string): number
  /** Ends and posts the stint; nothing for a player without a clock. */
  settle(athleteId: string): Promise<Receipt | undefined>
  /** The stints that the outbox still has. */
  waiting(): RecordIntent[]
  resend(stint: RecordIntent): Promise<Receipt>
}

const clockForm = v.object({
  startedAt: v.number(),
  /** Once the stint is settled it never changes, so that every post of it is the same. */
  endedAt: v.optional(v.number()),
  /** Another app or a dark screen has covered the page since. The phone may end the app meanwhile. */
  unseenSince: v.optional(v.number()),
  operationId: v.string(),
})

type MatchClock = v.InferOutput<typeof clockForm>

const LONGEST_UNSEEN_MS = 7_200_000

export function createPlayTimeTracker(
  { env, identity, vault, outbox }: Pick<Training, 'env' | 'identity' | 'vault' | 'outbox'>,
  owner: TrainingOwner,
  matchId: string,
): PlayTimeTracker {
  const storage = vault.trainingStorage
  const path = apiPath`/matches/${matchId}/play-time`
  const prefix = vaultKey('pe-match-clock', owner, `${encodeURIComponent(matchId)}:`)
  const keyOf = (athleteId: string) => prefix + encodeURIComponent(athleteId)
  const keep = (athleteId: string, clock: MatchClock) =>
    storage.setItem(keyOf(athleteId), JSON.stringify(clock))

  function clockOf(athleteId: string): MatchClock | undefined {
    const text = storage.getItem(keyOf(athleteId))
    if (text === null) return undefined
    const clock = parseJson(text)
    if (v.is(clockForm, clock)) return clock
    throw new Error('无法读取本机计时，请检查存储空间')
  }

  function clocks(): [athleteId: string, clock: MatchClock][] {
    const keys = storage.keys().filter((key) => key.startsWith(prefix))
    return keys.flatMap((key) => {
      const athleteId = decodeURIComponent(key.slice(prefix.length))
      const clock = clockOf(athleteId)
      return clock ? [[athleteId, clock]] : []
    })
  }

  /** Nothing while the stint lasts. The end of one that was forgotten is where the absence began. */
  function endOf({ endedAt, unseenSince }: MatchClock): number | undefined {
    const last = endedAt ?? env.clock.now()
    return unseenSince !== undefined && last - unseenSince > LONGEST_UNSEEN_MS ? unseenSince : endedAt
  }

  function assertOwner(): void {
    if (!isSameOwner(identity.linkedTeacher(), owner)) throw new Error('请切回原账号和学校核对出场时间')
  }

  return {
    active: () => new Map(clocks().map(([athleteId, { startedAt }]) => [athleteId, startedAt])),
    wasCutOff(athleteId) {
      const clock = clockOf(athleteId)
      return clock !== undefined && endOf(clock) !== undefined
    },
    setSeen(seen) {
      const unseenSince = seen ? undefined : env.clock.now()
      for (const [athleteId, clock] of clocks()) {
        const wasSeen = clock.unseenSince === undefined
        if (endOf(clock) === undefined && wasSeen !== seen) keep(athleteId, { ...clock, unseenSince })
      }
    },
    start(athleteId) {
      assertOwner()
      if (!matchId) throw new Error('请先关联教师账号并选择比赛')
      if (clockOf(athleteId)) throw new Error('请先结算该队员上一段出场时间')
      const startedAt = env.clock.now()
      keep(athleteId, { startedAt, operationId: `time-${randomDigits(env.random)}` })
      return startedAt
    },
    // Nothing waits before the clock is gone, so a second call finds none and posts nothing.
    async settle(athleteId) {
      const clock = clockOf(athleteId)
      if (!clock) return undefined
      const { startedAt, operationId } = clock
      const endedAt = endOf(clock) ?? env.clock.now()
      if (endedAt !== clock.endedAt) keep(athleteId, { startedAt, endedAt, operationId })
      assertOwner()
      const payload = { athleteId, deltaSeconds: Math.max(0, Math.round((endedAt - startedAt) / 1000)) }
      const intent = outbox.retainRecordIntent(path, payload, operationId)
      storage.removeItem(keyOf(athleteId))
      return outbox.retryRecordIntent(intent)
    },
    waiting: () => outbox.pendingRecordIntents().filter((intent) => intent.path === path),
    resend: (stint) => outbox.retryRecordIntent(stint),
  }
}
