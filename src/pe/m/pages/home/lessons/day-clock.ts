/*
 * Reads the hub's date and the environment's clock as one pair, and keeps that pair current for a
 * component while the home panel is in view. A tick, a return to the page and a change of tab run
 * the same refresh.
 */
import { useEffect, useState } from 'preact/hooks'
import type { Env } from '../../../../../kit/env/env.ts'
import { clockTime } from '../../../../../kit/time/local-date.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { HomeContext } from '../context.ts'

export interface DayClock {
  /** Such as 2026-09-07. */
  date: string
  /** Such as 08:05. */
  clock: string
}

const TICK_MS = 30_000

interface World {
  env: Pick<Env, 'clock'>
  hub: Pick<MHub, 'localDate'>
}

export function readClock({ env, hub }: World): DayClock {
  return { date: hub.localDate(), clock: clockTime(new Date(env.clock.now())) }
}

/** The minute that the workbench shows its lessons for. */
export function useDayClock(home: HomeContext): DayClock {
  const [shown, show] = useState(() => readClock(home))
  useEffect(() => {
    const refresh = () => {
      if (home.panel.peek() !== 'home' || !home.env.page.visible()) return
      const now = readClock(home)
      // Handing back the old object within the same minute spares a render, as the state keeps its
      // identity.
      show((before) => (before.date === now.date && before.clock === now.clock ? before : now))
    }
    const stops = [
      home.env.clock.every(TICK_MS, refresh),
      home.env.page.on('visibilitychange', refresh),
      home.onTab(refresh),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  }, [home])
  return shown
}
