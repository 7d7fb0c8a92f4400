/*
 * Turns the stopwatch's starts, laps and stops into rows of the item's draft. begin stores a new
 * round id, and the rows of later laps and stops carry the id of their round, which is how stop
 * and clear find them again. A lap on a lane whose runner still waits is given to him and
 * committed at once; other times stay in the draft without a student. Each time is first checked
 * to belong to this item, test and batch.
 */
import type { StopwatchLap, StopwatchResult } from '../../../timing/stopwatch/record.ts'
import type { Desk } from '../desk.ts'
import { rowsForNextHeat, staysBehind } from '../work/commit-rules.ts'
import type { ItemWork } from '../work/item.ts'
import { givenTo, newRow, swClock, withUnit } from '../work/rows.ts'
import { type FitnessLap, hasUnassignedScore, NO_INPUT } from '../work/work.ts'
import { LANES, type Lanes } from './lanes.ts'
import { fitnessTimerMatches, timingKey } from './own-timing.ts'

/** What the page makes of the stopwatch's starts, laps and stops. */
export interface TimedRound {
  /** The new round's id. Throws with words for the teacher when none may begin; false when it could not be kept. */
  begin(): string | false
  lap(lap: StopwatchLap, roundId: string): void
  stop(result: StopwatchResult): void
  /** What the question before the end says. */
  stopHint(): string
  /** The stopwatch's rows of the last round, once it has ended. */
  clearable(): FitnessLap[]
  /**
   * True only once the rows are out of the draft; false when there was nothing to clear, the
   * teacher declined, the rows changed meanwhile or saving failed.
   */
  clear(): Promise<boolean>
}

const NOT_KEPT = '本次计次未能保存，请勿切换页面并重试'
const NOT_AS_SHOWN = '草稿或提交状态已变化，请重新打开本页核对后再清除'

/**
 * The first row can speak for all, since clearable gives rows of a single round id.
 */
export const clearingLabel = ([first]: readonly FitnessLap[]): string =>
  first?.roundId ? '清除本轮计时' : '清除待归属计时'

export function createRound(desk: Desk, { sheet, standing, commits }: ItemWork, lanes: Lanes): TimedRound {
  const { env, life, test, timing, refuse, flash } = desk
  const { project, batch, work, rows } = sheet
  const place = { env, formScope: life.binding.formScope }

  function isOurs(time: StopwatchLap | StopwatchResult): boolean {
    // fitnessTimerMatches accepts any item of the test, so the key has to be compared with this
    // sheet's own item first.
    if (time.key !== timingKey(project.k)) return refuse('当前计时属于另一项目，请回原项目核对')
    if (!fitnessTimerMatches(place, test, batch.id, time)) {
      return refuse('计时属于另一班级、任务、考试或电脑，请回原测试页核对')
    }
    return !test.identityText || refuse(test.identityText)
  }

  function rowOf({ ms, needsReview, resumed }: StopwatchLap | StopwatchResult, roundId: string): FitnessLap {
    // Rounds to hundredths of a second: 12346 ms gives 1235, then 12.35. Items with a clock keep
    // the full milliseconds instead.
    const seconds = Math.round(ms / 10) / 100
    const value = project.clock
      ? { raw: ms, text: swClock(ms) }
      : { raw: seconds, text: withUnit(seconds.toFixed(2), project) }
    return {
      ...newRow(project, { ...value, source: 'timer' }),
      needsReview: needsReview || staysBehind(batch, { resumed }),
      ...(resumed && { resumed }),
      roundId,
      lane: null,
    }
  }

  const add = (row: FitnessLap) => sheet.add({ laps: [...rows.peek(), row], manualRaw: null }, NOT_KEPT)

  function clearable(): FitnessLap[] {
    // While a timing is open its rows may still grow, and a draft in doubt is left as it is.
    if (timing.value || sheet.doubt) return []
    const round = work.value.timedRoundId
    // A row goes only if none of its students has a sent result; one without students passes that
    // test. Where there is no round id, assigned rows are left out too.
    return rows.value.filter(
      ({ source, ids, assigned, roundId = '' }) =>
        source === 'timer' &&
        roundId === round &&
        (round !== '' || !assigned) &&
        ids.every((key) => !standing.sent.value.has(key)),
    )
  }

  /** Not whoever has to run again: he may be left from the earlier heat, while this time is somebody else's. */
  function isLinedUp(lane: number): boolean {
    const runner = lanes.waiting(lane)
    return runner !== undefined && !work.peek().toRepeat.some(({ ids }) => ids.includes(runner.key))
  }

  return {
    begin() {
      if (sheet.closed()) throw new Error(sheet.closed())
      if (hasUnassignedScore(work.peek())) throw new Error('请先归属或撤销本轮待处理成绩，再开始下一轮计时')
      // Time and a random part, both in base 36; slice(2) cuts the leading "0.", so 0.5 adds "i".
      const timedRoundId = `${env.clock.now().toString(36)}-${env.random.fraction().toString(36).slice(2)}`
      // Moving paused times away, emptying the input, setting the id and freezing the lanes are
      // one change: if it cannot be kept, no round has begun.
      const begun = { ...rowsForNextHeat(batch, work.peek()), ...NO_INPUT, timedRoundId, lanesFrozen: true }
      return sheet.change(begun, '本机草稿无法保存，计时未开始') && timedRoundId
    },
    lap(lap, roundId) {
      if (!isOurs(lap)) return
      const lane = lap.meta?.lane ?? null
      // Asked again at the lap itself: if the lane's student no longer waits, the time is kept
      // without a student rather than lost.
      const runner = lane ? lanes.waiting(lane) : undefined
      const kept = add(givenTo({ ...rowOf(lap, roundId), lane }, runner ? [runner] : []))
      if (kept && runner) commits.quietly()
    },
    stop(result) {
      if (!isOurs(result)) return
      const { laps, roundId } = result
      // The rows of a submitted round have left the draft, so its id is compared as well;
      // otherwise the stop would add a needless extra row.
      const hasRows =
        !roundId ||
        roundId === work.peek().submittedRoundId ||
        rows.peek().some((row) => row.roundId === roundId)
      const runners = LANES.filter(lanes.runner)
      // The length check matters, as every() is true for an empty list: without lanes, a plain
      // stop with no laps must still become a row.
      const isFalseStart = runners.length > 0 && runners.every(isLinedUp)
      // Neither a false start nor the end of a heat that has its laps is anybody's time.
      if (!isFalseStart && !(laps.length > 0 && hasRows)) add(rowOf(result, roundId))
      else if (!sheet.keep()) refuse(NOT_KEPT)
    },
    stopHint() {
      const open = rows.peek().filter(({ assigned }) => !assigned).length
      return open > 0
        ? `结束后秒表归零；本轮还有 ${open} 条成绩没归属学生，可继续点学生或清除本轮计时。`
        : '结束后秒表归零，可以开始下一轮。'
    },
    clearable,
    async clear() {
      const asked = clearable()
      if (asked.length === 0) return false
      const agreed = await desk.confirm(`${clearingLabel(asked)}？`, {
        label: `清除 ${asked.length} 条计时成绩`,
        hint: asked[0]?.roundId ? '只清除本轮未提交的计时成绩。' : '只清除本项目还没选学生的旧计时成绩。',
        tone: 'bad',
      })
      if (!agreed) return false
      // The question may have stood open for a while, so the sent marks are read again before the
      // rows are compared.
      if (!sheet.marks.reload()) return refuse(NOT_AS_SHOWN)
      const now = clearable()
      // Compares the row objects themselves: a row replaced by a changed copy, say one given to a
      // student meanwhile, stops the clearing.
      if (now.length !== asked.length || now.some((row, at) => row !== asked[at])) {
        return refuse('待处理成绩已变化，请重新核对后清除')
      }
      const laps = rows.peek().filter((row) => !asked.includes(row))
      if (!sheet.change({ laps }, '清除未能保存，原成绩仍保留', NOT_AS_SHOWN)) return false
      flash(`已清除 ${asked.length} 条计时成绩`)
      return true
    },
  }
}
