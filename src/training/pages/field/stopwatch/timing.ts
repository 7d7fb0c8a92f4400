/*
 * Turns presses on the two halves of the pad and on the volume keys into changes of the round that
 * `keeper` holds. Starting, stopping and lap taking read the round with `peek`, build a new one
 * with the helpers from round.ts and pass it to `write`. `waiting` and `isDone` are derived from
 * that round and the outbox; they decide whether the left half goes on with the round or replaces
 * it. Ending a round also waits for the coach's answer and for the vault to flush.
 */
import { computed, type ReadonlySignal } from '@preact/signals'
import { attempt } from '../../../../kit/attempt.ts'
import { failureText } from '../../../../kit/text/failure-text.ts'
import type { VolumeKey } from '../../../identity/link/app-calls.ts'
import { lapUnconfirmed, MOST_LAPS, type StopwatchRound } from '../../../records/stopwatch-round.ts'
import { type Keeper, NOT_KEPT, type StopwatchServices } from './keeper.ts'
import type { Roster } from './roster.ts'
import { countLaps, groupAfter, hasBegun, isSent, mayTakeLap, started, stopped, withLap } from './round.ts'

/** `at` is the wall-clock instant of the finger's first contact. */
export interface Timing {
  /** Every lap of the stopped round is in the cloud or in the outbox: the left half starts the next round. */
  isDone: ReadonlySignal<boolean>
  pressLeft(at: number): void
  pressRight(at: number): void
  pressKey(key: VolumeKey): void
  takeLap(at: number, athleteId?: string): void
  undoLap(): void
  /** Asks, and puts a new round for the next group in its place. */
  endRound(): Promise<void>
}

/** A double tap on the start must not make a lap. */
const BOUNCE_MS = 120

export function createTiming(services: StopwatchServices, keeper: Keeper, roster: Roster): Timing {
  const { env, store, vault, stopwatches, outbox, device } = services
  const { round, offline, say, write } = keeper
  // An open question blocks the clock as well, so the round does not start, stop or gain a lap
  // under the dialog.
  const mayTime = () => keeper.mayAct() && !keeper.asking.peek()
  let startedByPadAt = Number.NEGATIVE_INFINITY

  /** How many of the unconfirmed laps the outbox has. They no longer need the round. */
  const waiting = computed(() => {
    const { running, laps } = round.value
    // A running round counts as having nothing waiting, so the outbox is not read while the clock
    // runs.
    const open = running ? [] : laps.filter((lap) => isSent(lap) && lapUnconfirmed(lap))
    if (open.length === 0) return 0
    // If the list cannot be read, no lap counts as waiting; the unconfirmed ones then keep the
    // round from being done.
    const kept = attempt(() => outbox.pendingRecordIntents().map(({ operationId }) => operationId)) ?? []
    return open.filter(({ id }) => kept.includes(id)).length
  })
  // With 5 bound laps, 2 of them unconfirmed and both in the outbox, 2 equals 2 and the round is
  // done. With one of the two missing there, 2 is not 1 and it stays.
  const isDone = computed(() => {
    const { running, laps } = round.value
    const { unbound, unconfirmed } = countLaps(round.value)
    return !offline && !running && laps.length > 0 && unbound === 0 && unconfirmed === waiting.value
  })
  const nextRound = ({ event, groupId }: StopwatchRound): StopwatchRound => ({
    ...stopwatches.freshStopwatch(event),
    groupId: groupAfter(store.groups.peek(), groupId),
  })

  function toggleTimer(at: number): void {
    if (!mayTime()) return
    const before = round.peek()
    if (before.running) {
      // A clock fault does not prevent stopping; it adds a warning to check the result.
      if (keeper.checkClock()) say('设备时间有变化：已允许停表，请核对本次成绩后再保存')
      write(stopped(before, at))
    } else if (!hasBegun(before) && roster.planOutdated()) {
      say('分组名单已变化，请重新分组')
    } else if (at < before.time) {
      say('设备时间有变化，暂不能开始计时；请校准手机时间后重试')
    } else if (hasBegun(before) || !offline) {
      // An offline round that has not begun gets past this test without a message and stays as it
      // was.
      write(started(roster.fixedIn(before), at))
      say('')
    }
  }

  function takeLap(at: number, athleteId?: string): void {
    const before = round.peek()
    const ms = stopwatches.elapsedStopwatch(before, at)
    // The clock is checked before anything is written, and a lap at zero elapsed time is dropped.
    if (!mayTime() || keeper.checkClock() || ms === 0) return
    if (athleteId && !mayTakeLap(before, athleteId)) return
    if (before.laps.length >= MOST_LAPS) {
      say('本轮已记200次，请核对保存后开始下一轮')
      return
    }
    // Without an athlete the spread adds no `athleteId` key, which leaves the lap unbound for a
    // later choice of name.
    write(withLap(before, { id: stopwatches.stopwatchId(), ms, date: at, ...(athleteId && { athleteId }) }))
    if (!athleteId && before.mode === 'direct') say('本轮已先计次，名单读好后按冲线顺序点姓名，不重新计时。')
    device.vibrate()
  }

  async function endRound(): Promise<void> {
    if (offline || !keeper.current() || keeper.busy.peek() || keeper.asking.peek() || keeper.warning.peek())
      return
    const { unconfirmed, unbound } = countLaps(round.peek())
    const kept = waiting.peek()
    // 3 unconfirmed laps with 2 in the outbox stop here. With 2 and 2 the question is asked, and
    // its text names the 2 that are still to be uploaded.
    if (unconfirmed > kept) return say(`还有${unconfirmed}笔已绑定成绩未确认保存，请先保存本组并核对回执`)
    const dropped = unbound > 0 ? `还有${unbound}条未绑定计次，确认后将从本机当前轮次清除。` : ''
    const unsent = kept > 0 ? `${kept}笔成绩还没有上传，已留在“待确认提交”，联网后在那里重试。` : ''
    const content = `秒表回到 00:00，已保存成绩保留。${unsent}${dropped}确认结束？`
    if (await keeper.confirm({ title: '结束本轮', content })) await replaceRound()
  }

  // Writes the new round first and then flushes storage. If either throws, the old round is
  // written back and `warning` is set, which also makes `endRound` return early until it is
  // cleared. `busy` is released on both paths.
  async function replaceRound(): Promise<void> {
    const old = round.peek()
    keeper.busy.value = true
    try {
      if (!write(nextRound(old), old)) return
      await vault.flushTrainingStorage()
      keeper.restored.value = true
      say('')
    } catch (error) {
      write(old)
      keeper.warning.value = NOT_KEPT
      say(`${failureText(error, '本机保存失败')}；下一轮尚未确认，本轮原计次已恢复`)
    } finally {
      keeper.busy.value = false
    }
  }

  return {
    isDone,
    takeLap,
    endRound,
    pressLeft(at) {
      if (!round.peek().running) {
        // It is in its place before it starts, for it has the names of its own group.
        if (isDone.peek() && mayTime()) write(nextRound(round.peek()))
        toggleTimer(at)
        // Read again after the toggle, because a refused start must not open the bounce window.
        // After a start at 1000, a touch at 1090 is ignored and one at 1120 takes a lap.
        if (round.peek().running) startedByPadAt = at
      } else if (Math.abs(at - startedByPadAt) >= BOUNCE_MS) takeLap(at)
    },
    pressRight(at) {
      if (round.peek().running) toggleTimer(at)
      else if (offline) say('离线时不能结束本轮：已记的计次仍在本机，连上网络保存后再结束')
      else void endRound()
    },
    // While running, 'down' takes a lap and the other key stops. A stopped round that has begun
    // ignores both, so a key cannot resume it.
    pressKey(key) {
      const { running } = round.peek()
      if (running && key === 'down') takeLap(env.clock.now())
      else if (running || !hasBegun(round.peek())) toggleTimer(env.clock.now())
    },
    undoLap() {
      const { laps } = round.peek()
      const last = laps.at(-1)
      if (!keeper.mayAct() || !last) return
      if (isSent(last)) say('该次已经提交，请在学员成绩中核对或撤销')
      else write({ ...round.peek(), laps: laps.slice(0, -1) })
    },
  }
}
