import { computed } from '@preact/signals'
import { DAY_MS } from '../../../../../kit/time/cloud-days.ts'
import { localDate } from '../../../../../kit/time/local-date.ts'
import type { Desk } from '../desk.ts'
import { NO_INPUT, shownList, withList } from '../work/state.ts'
import { type Editor, rowIndexOf } from './editor.ts'
import { type RaceResult, raceKey } from './race.ts'
import { eventLabel } from './values.ts'

const LIKELY_EVENTS: readonly [belowSeconds: number, event: string][] = [
  [20, '100m'],
  [40, '200m'],
  [110, '400m'],
  [130, '600m'],
  [200, '800m'],
  [250, '1000m'],
  [400, '1500m'],
]

const predictTimedEvent = (seconds: number) =>
  LIKELY_EVENTS.find(([below]) => seconds < below)?.[1] ?? '3000m'

/** One stop gives one result. A time that is refused stays with the stopwatch, and can be taken later. */
export function createTimes(desk: Desk, { list, membersOpen }: Editor) {
  const { env, sheet, work, showBlocked } = desk
  const timingKey = computed(() => raceKey(sheet.value, work.value.event))
  /** The day that results are booked for: the cloud takes them as they come. */
  const day = computed(() => (desk.channel.byHalfDay ? desk.today.value : work.value.date))

  const applyStopwatchTime = (ms: number, { roundId = '', at = 0 }: Partial<RaceResult> = {}) => {
    if (!desk.ready()) return
    if (roundId && roundId !== localDate({ now: () => at }) && roundId !== day.peek()) {
      return showBlocked(`这次计时是 ${roundId} 开始的，不能登记到 ${day.peek()}`)
    }
    const now = work.peek()
    const { pending, rawValue, editingIndex, selectedMemberId } = list.peek()
    if (editingIndex >= 0 || rawValue.trim()) {
      return showBlocked('当前成绩还未处理；计时结果已保存，处理后点“取用最近一次计时”')
    }
    const predicted = predictTimedEvent(ms / 1000)
    const event = now.eventChosen || !sheet.peek().events.includes(predicted) ? now.event : predicted
    if (event !== now.event && pending.length > 0) {
      const [likely, shown] = [eventLabel(event), eventLabel(now.event)]
      return showBlocked(`用时推测为${likely}，但待提交成绩属于${shown}；请先提交旧项目，再取用最近计时`)
    }
    const next = { ...withList(now, NO_INPUT), event }
    if (rowIndexOf(shownList(next), selectedMemberId) >= 0) {
      return showBlocked('这位运动员已有待提交成绩；计时结果已保存，请先更正原记录或换人')
    }
    desk.edit(
      withList(next, { selectedMemberId, rawValue: String(Math.round(ms / 10) / 100), fromStopwatch: true }),
    )
    if (!selectedMemberId) membersOpen.value = true
  }

  return {
    timingKey,
    applyStopwatchTime,

    /** Gives a new race its day. What it belongs to is kept: an opening that finds the race goes on with it. */
    startRace(): string {
      const { event } = work.peek()
      // The page may turn to another day or session first, but not away from the race.
      if (desk.ready()) desk.edit({ ...work.peek(), event })
      return localDate(env.clock)
    },

    /** The shown event's race was left on an earlier day, and the results here are for another one. */
    isLeftOver(): boolean {
      const isOpen = (on?: string) => desk.stopwatch.isOpen(timingKey.value, on)
      return isOpen() && !isOpen(localDate(env.clock)) && !isOpen(day.value)
    },

    takeLast() {
      const last = desk.stopwatch.lastResult()
      const { key = '', ms = 0, at = 0 } = last ?? {}
      const age = env.clock.now() - at
      const isUsable =
        Number.isFinite(ms) &&
        ms > 0 &&
        key.startsWith(raceKey(sheet.peek(), '')) &&
        age >= 0 &&
        age <= DAY_MS
      if (!isUsable) return showBlocked('当前队伍没有今天可取用的计时结果')
      if (work.peek().eventChosen && key !== timingKey.peek()) {
        return showBlocked(
          `最近计时属于${eventLabel(key.split(':').at(-1) ?? '')}；已手动选择其他项目，请重新计时`,
        )
      }
      applyStopwatchTime(ms, last ?? {})
    },
  }
}
