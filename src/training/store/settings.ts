/*
 * Reads and writes what a school has set for itself, and loads the universe of sports with their
 * items. Timetable and score lines share one generic read and one generic write, each driven by a
 * `Setting` that names the key, the check and the signal. The universe goes through a shared load
 * instead, so callers join a running read.
 */
import { fieldsOf, isMap, listOf } from '../../kit/plain-data.ts'
import type { TrainingApiIndex } from '../api/endpoints/index.ts'
import type { TrainingSchedule } from '../catalogue/attendance-schedule.ts'
import type { ScoreThresholds } from '../catalogue/scores.ts'
import { setEventUniverse } from '../catalogue/sub-events.ts'
import type { StoreCore } from './core.ts'
import { createSharedLoad } from './shared-load.ts'

interface Setting<Value> {
  key: string
  fits(told: unknown): boolean
  shown: { value: Value }
  savedText: string
}

/**
 * Five minutes: within that time after a successful read, an unforced call sends no request.
 */
const UNIVERSE_FRESH_MS = 300_000

/** What a school has set for itself: timetable, score lines and its own items. */
export function settingActions(core: StoreCore, { settingsApi, sportsApi }: TrainingApiIndex) {
  const schedule: Setting<TrainingSchedule> = {
    key: 'trainingSchedule',
    // Both halves of the day must be maps. A timetable with only `morning` is not shown, and the
    // read gives false.
    fits: (told) => isMap(fieldsOf(told)['morning']) && isMap(fieldsOf(told)['afternoon']),
    shown: core.signals.schedule,
    savedText: '已保存训练时间表',
  }
  const thresholds: Setting<ScoreThresholds> = {
    key: 'scoreThresholds',
    fits: isMap,
    shown: core.signals.scoreThresholds,
    savedText: '已保存达标线',
  }

  // Success without data means nothing is stored: the signal keeps its value and the result is
  // true. Stored text is parsed and checked before it is shown.
  const read = <Value>({ key, fits, shown }: Setting<Value>) =>
    core.act<boolean>({ failed: false }, async (wait) => {
      const { success, data } = await wait(settingsApi.get(key))
      if (!success || !data) return success === true
      const told: Value = JSON.parse(data)
      if (fits(told)) shown.value = told
      return fits(told)
    })

  // The value travels as JSON text, which `read` parses again. The signal changes only after the
  // cloud has confirmed, so a failed save leaves the former value on show.
  const write = <Value>({ key, shown, savedText }: Setting<Value>, value: Value) =>
    core.act<boolean>({ failed: false, toast: '保存失败' }, async (wait) => {
      const { success } = await wait(settingsApi.set(key, JSON.stringify(value)))
      if (!success) throw new Error('保存未完成，请重试')
      shown.value = value
      core.env.overlays.toast(savedText, 'success')
      return true
    })

  const universe = createSharedLoad(core, UNIVERSE_FRESH_MS, (current) =>
    core.act<boolean>({ failed: false, current }, async (wait) => {
      const { success, data } = await wait(sportsApi.universe())
      if (!success || !data?.sports) return false
      // First the catalogue: whoever is drawn for the new universe looks its items up there.
      setEventUniverse(
        data.sports.flatMap(({ groups }) => listOf(groups)).flatMap(({ items }) => listOf(items)),
      )
      core.signals.eventUniverse.value = data
      return true
    }),
  )

  return {
    fetchSchedule: () => read(schedule),
    fetchScoreThresholds: () => read(thresholds),
    setSchedule: (value: TrainingSchedule) => write(schedule, value),
    setScoreThresholds: (value: ScoreThresholds) => write(thresholds, value),
    fetchEventUniverse: universe.run,
  }
}
