import type { Env, Stop } from '../../../../../kit/env/env.ts'
import { fieldsOf, parseJson } from '../../../../../kit/plain-data.ts'
import type { HomePanel } from '../context.ts'

const KEY = 'pe-m-tab-scroll'
const REST_MS = 80

/** How far the page is scrolled. */
export interface Scroller {
  offset(): number
  scrollTo(offset: number): void
  onScroll(listener: () => void): Stop
}

export interface TabScroll {
  /** The panel is about to be replaced by another one. */
  leave(panel: HomePanel): void
  /** Scrolls the panel to where it was left, as soon as it is drawn. */
  arrive(panel: HomePanel): void
  /** Next time the panel starts at its top: something there is new. */
  forget(panel: HomePanel): void
  stop: Stop
}

/** Each panel of the home page keeps its own place, also over a reload. */
export function createTabScroll(
  env: Pick<Env, 'clock' | 'page' | 'session'>,
  scroller: Scroller,
  shown: () => HomePanel,
): TabScroll {
  const offsets = readOffsets(env.session.get(KEY))
  let started = false
  let restoring: Stop | undefined
  let writing: Stop | undefined

  function note(panel: HomePanel): void {
    if (started && !restoring) offsets.set(panel, scroller.offset())
  }

  function write(): void {
    writing?.()
    writing = undefined
    try {
      env.session.set(KEY, JSON.stringify(Object.fromEntries(offsets)))
    } catch {
      // The panels then start at their top after a reload.
    }
  }

  const stops = [
    scroller.onScroll(() => {
      note(shown())
      writing ??= env.clock.after(REST_MS, write)
    }),
    env.page.on('pagehide', () => {
      note(shown())
      write()
    }),
  ]

  return {
    leave: note,
    arrive(panel) {
      started = true
      restoring?.()
      restoring = env.clock.frame(() => {
        restoring = undefined
        scroller.scrollTo(offsets.get(panel) ?? 0)
      })
    },
    forget: (panel) => void offsets.delete(panel),
    stop() {
      restoring?.()
      writing?.()
      for (const stop of stops) stop()
    },
  }
}

function readOffsets(text: string | null): Map<string, number> {
  const kept = Object.entries(fieldsOf(parseJson(text)))
  return new Map(kept.filter((entry): entry is [string, number] => typeof entry[1] === 'number'))
}
