/*
 * Builds the home from its parts and the start data, opens it, draws it, and only then schedules
 * the work that can wait. The function it returns runs the collected stops.
 */
import { render } from 'preact'
import type { Stop } from '../../../../kit/env/env.ts'
import { giveInterrupted } from '../../recording/sending/outgoing.ts'
import { followUndonePoints } from '../../recording/sending/points-undo.ts'
import type { HomeStart } from './context.ts'
import { createHome, type HomeParts } from './create-home.ts'
import { HomeFrame } from './frame/frame.tsx'
import { followFirstVisits } from './start/first-visits.ts'
import { type Startup, startupText } from './start/stages.ts'

/** The teacher's first tap comes before anything that can wait. */
const FIRST_TAP_MS = 300

/** Draws the home page, and gives the way to take it down again. */
export function startHome(
  { place, ...parts }: HomeParts & { place: Element },
  startup: Startup,
  start: HomeStart,
): Stop {
  const { env, hub } = parts
  const home = createHome(parts, start)
  home.open()
  render(<HomeFrame home={home} />, place)
  performance.mark('usable')
  home.startupNote.value = startupText(startup, Math.round(env.clock.monotonic()))
  // The list grows later: the delayed callback pushes its own stops onto it. The returned function
  // walks the same array when called, so it covers those too, and a page taken down before the
  // delay is over cancels the timer instead.
  const stops = [
    env.clock.after(0, hub.mountChrome),
    env.clock.after(FIRST_TAP_MS, () => {
      home.follow()
      void giveInterrupted(env, hub)
      stops.push(followUndonePoints(env, hub), followFirstVisits(home.context))
    }),
    home.stop,
  ]
  return () => {
    for (const stop of stops) stop()
  }
}
