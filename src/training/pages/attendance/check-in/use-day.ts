import type { Signal } from '@preact/signals'
import { useLayoutEffect, useState } from 'preact/hooks'
import type { HalfDay } from '../../../../kit/time/cloud-days.ts'
import { currentSession } from '../../../catalogue/attendance-schedule.ts'
import { todayStrUtc8 } from '../../../catalogue/utc8-dates.ts'
import { type Scope, useUntilReplaced } from '../../../page-kit/scope.ts'
import { useLaterShow, usePullDown } from '../../../runtime/page/life.ts'
import { useTraining } from '../../../use-training.ts'
import { useLaterHalfDay } from '../later-half-day.ts'

/** A scope that also ends at midnight. */
export interface DayScope extends Scope {
  date: string
  /** For the beginning of a tap: `current()`, but after midnight it also starts the new day. */
  admitTap(): boolean
}

/** The page keeps its day until it is next shown, pulled or tapped, so that yesterday's screen marks nobody today. */
export function useDay(scope: Scope): DayScope {
  const { clock } = useTraining().env
  const today = () => todayStrUtc8(clock.now())
  const [date, setDate] = useState(today)
  const moveOn = () => setDate(today())
  useLaterShow(moveOn)
  usePullDown(moveOn)

  return useUntilReplaced(
    (inUse) => {
      const current = () => inUse() && scope.current() && date === today()
      return {
        date,
        current,
        admitTap() {
          if (scope.current()) moveOn()
          return current()
        },
      }
    },
    [scope, date],
  )
}

/**
 * Turns to the half-day of the clock with each new day, and when the page is shown again in another one than before.
 * In between the coach's choice stays, and while a photo is taken for it.
 */
export function useHalfDay(chosen: Signal<HalfDay>, date: string, isTakingPhoto: () => boolean): void {
  const { clock } = useTraining().env
  const turn = useLaterHalfDay(() => {
    chosen.value = currentSession(clock.now())
  }, isTakingPhoto)
  useLayoutEffect(turn, [date])
}
