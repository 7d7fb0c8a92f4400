/*
 * Keeps stopwatch rounds as JSON in the vault's training storage, under keys made of teacher,
 * school and team. Reading checks a round against the team in its key; writing checks nothing.
 * When receipts arrive, `reconcileStopwatchRounds` goes through the stored rounds and marks the
 * laps whose id is a receipt's operation id. Listing picks one teacher's rounds at one school by
 * taking the keys apart.
 */
import type { Env } from '../../kit/env/env.ts'
import { parseJson } from '../../kit/plain-data.ts'
import { randomDigits } from '../api/operation-ids.ts'
import { STOPWATCH_PREFIX, stopwatchKeyParts } from '../vault/keys.ts'
import type { TrainingVault } from '../vault/vault.ts'
import { isRoundOf, lapUnconfirmed, type StopwatchLap, type StopwatchRound } from './stopwatch-round.ts'

export interface LapReceipt {
  operationId: string
  recordId?: number | undefined
}

/** One round for each teacher, school and team, in the vault. Whoever writes also saves the vault. */
export interface StopwatchRoundStore {
  stopwatchId(): string
  freshStopwatch(event?: string): StopwatchRound
  /** Fails for a round that breaks its rules, and leaves it as it is. */
  readStopwatch(key: string): StopwatchRound | null
  writeStopwatch(key: string, round: StopwatchRound): void
  elapsedStopwatch(round: StopwatchRound, now?: number): number
  /** Marks the confirmed laps as saved, and gives the number of rounds that changed. */
  reconcileStopwatchRounds(receipts: readonly LapReceipt[]): number
  /** The rounds that run, or hold a time or laps. */
  preparedStopwatches(userId: string, schoolId: string): { key: string; draft: StopwatchRound }[]
}

/** Null for a team is the whole school. */
export function stopwatchKey(userId: string, schoolId: string, teamId: string | null): string {
  // JSON keeps the parts distinct whatever characters the ids hold, and keeps a null team apart
  // from one with the id "null".
  return STOPWATCH_PREFIX + JSON.stringify([userId, schoolId, teamId])
}

export function createStopwatchRounds({ clock, random }: Env, vault: TrainingVault): StopwatchRoundStore {
  const storage = vault.trainingStorage
  // `isRoundOf` demands the `sw-` at the start. The time follows in base 36, so 1000 becomes `rs`.
  const stopwatchId = () => `sw-${clock.now().toString(36)}-${randomDigits(random)}`
  const roundKeys = () => storage.keys().filter((key) => key.startsWith(STOPWATCH_PREFIX))
  // A round that breaks the rules is stored all the same, and fails at the next read.
  const writeStopwatch = (key: string, round: StopwatchRound) => storage.setItem(key, JSON.stringify(round))

  function readStopwatch(key: string): StopwatchRound | null {
    const text = storage.getItem(key)
    if (text === null) return null
    const round = parseJson(text)
    if (isRoundOf(stopwatchKeyParts(key)?.[2], round)) return round
    throw new Error('本机计时记录无法读取，原记录已保留，请重试或确认清空')
  }

  // An unreadable round or a failed write counts as unchanged, so that one bad round does not keep
  // the others from their receipts.
  function reconcile(key: string, receipts: readonly LapReceipt[]): boolean {
    try {
      const round = readStopwatch(key)
      if (!round) return false
      const laps = round.laps.map((lap) => withReceipt(lap, receipts))
      // Comparing references is enough only because `withReceipt` returns the very same lap when
      // it has nothing to change.
      const changed = laps.some((lap, at) => lap !== round.laps[at])
      if (changed) writeStopwatch(key, { ...round, laps })
      return changed
    } catch {
      return false
    }
  }

  return {
    stopwatchId,
    readStopwatch,
    writeStopwatch,
    freshStopwatch: (event = '') => ({
      version: 1,
      id: stopwatchId(),
      running: false,
      base: 0,
      time: 0,
      event,
      groupId: null,
      rosterIds: [],
      mode: 'arrival',
      laps: [],
    }),
    // Running from 1000, the clock shows 3500 at 4500. If the device's clock is set back before
    // `base`, it shows 0, not a negative time.
    elapsedStopwatch: ({ running, base, time }, now = clock.now()) =>
      Math.max(0, running ? now - base : time),
    // The filter does the writing as it counts. While the vault is not ready, nothing is read and
    // the count is 0.
    reconcileStopwatchRounds: (receipts) =>
      vault.trainingStorageReady() ? roundKeys().filter((key) => reconcile(key, receipts)).length : 0,
    preparedStopwatches: (userId, schoolId) =>
      roundKeys().flatMap((key) => {
        // A key that cannot be taken apart matches nobody. Only this teacher's rounds are read,
        // but an unreadable one among them makes the whole list fail, unlike in `reconcile`.
        const [user, school, team] = stopwatchKeyParts(key) ?? []
        const theirs = user === userId && school === schoolId && (team === null || typeof team === 'string')
        const draft = theirs ? readStopwatch(key) : null
        return draft && (draft.running || draft.time > 0 || draft.laps.length > 0) ? { key, draft } : []
      }),
  }
}

function withReceipt(lap: StopwatchLap, receipts: readonly LapReceipt[]): StopwatchLap {
  const receipt = receipts.find(({ operationId }) => operationId === lap.id)
  // A lap that is already confirmed keeps its record id, whatever a later receipt says.
  if (!receipt || !lapUnconfirmed(lap)) return lap
  // Without a positive whole record id the lap gets only its `saveState`: `saved` without
  // `recordId` would make the round unreadable.
  const { recordId = 0 } = receipt
  return {
    ...lap,
    saveState: 'saved',
    ...(Number.isSafeInteger(recordId) && recordId > 0 && { saved: true, recordId }),
  }
}
