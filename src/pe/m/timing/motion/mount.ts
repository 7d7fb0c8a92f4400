/*
 * Mounts a scene in an element and returns its handle at once, while the library and content load
 * behind it. The state moves from loading to ready or unavailable, and disposal ends it from any
 * of these. Setters and painter share one `shown` object, and the setters get the painter through
 * a function because it does not exist until the build is done.
 */
import type { Env } from '../../../../kit/env/env.ts'
import { type Painter, startPainter } from './painter.ts'
import { openPicture, type Picture } from './picture.ts'
import { medalContent, starContent } from './scenes/awards.ts'
import type { Content, Makings } from './scenes/content.ts'
import { courtContent } from './scenes/court.ts'
import { drillContent } from './scenes/drill.ts'
import { groupsContent } from './scenes/groups.ts'
import { timerContent } from './scenes/timer.ts'
import { createSetters, type MotionSetters } from './setters.ts'
import { type MotionKind, type MotionOptions, shownAtFirst } from './shown.ts'
import type { Supplies } from './supplies.ts'

export interface MotionHandle extends MotionSetters {
  /** True once the scene is built and drawn; false when it failed, or was disposed while it loaded. */
  readonly ready: Promise<boolean>
  dispose(): void
}

type MotionState = 'loading' | 'ready' | 'unavailable' | 'disposed'

const CONTENTS: Record<MotionKind, (makings: Makings) => Promise<Content>> = {
  timer: timerContent,
  groups: groupsContent,
  medal: medalContent,
  star: starContent,
  court: courtContent,
  drill: drillContent,
}

/** Answers at once and builds the scene behind the page. Whatever fails later only makes it `unavailable`. */
export function mountScene(
  env: Pick<Env, 'clock' | 'page'>,
  { library, models }: Supplies,
  element: HTMLElement | null | undefined,
  options: MotionOptions,
): MotionHandle {
  // Thrown before the element is touched, so a failed call leaves no class or data attribute
  // behind.
  if (typeof element?.append !== 'function') throw new Error('需要场景容器')
  const { kind = 'timer' } = options
  const shown = shownAtFirst(options)
  let state: MotionState = 'loading'
  let picture: Picture | undefined
  let painter: Painter | undefined

  // The attribute is written before the event goes out, so listeners read the new state. The event
  // does not bubble: they must listen on the element itself.
  const enter = (next: MotionState) => {
    state = next
    element.dataset['motionState'] = next
    element.dispatchEvent(new CustomEvent('pe-motion-state', { detail: next }))
  }
  const end = (how: 'unavailable' | 'disposed') => {
    // Disposed is final, whereas an unavailable scene can still be disposed.
    if (state === 'disposed' || state === how) return
    // Stops the painter first, so that no pending frame draws into a closed picture.
    painter?.stop()
    picture?.close()
    painter = undefined
    picture = undefined
    enter(how)
  }
  const build = async () => {
    const three = await library.get()
    const content = await CONTENTS[kind]({ three, options, model: (name) => models[name].get() })
    // A disposal during the loading found no picture to close, so without this check the scene
    // would still appear. Nothing below awaits, so one check is enough.
    if (state === 'disposed') return false
    picture = openPicture(three, kind, content)
    picture.canvas.addEventListener('webglcontextlost', () => end('unavailable'))
    element.append(picture.canvas)
    const entranceMs = kind === 'medal' ? 900 : 450
    painter = startPainter({ env, element, picture, content, shown, entranceMs })
    // Comes before the first paint, which then starts at the beginning of the entrance instead of
    // flashing the finished scene.
    if (kind === 'groups') painter.play()
    painter.paint()
    enter('ready')
    return true
  }

  element.classList.add('pe-motion')
  Object.assign(element.dataset, { motionKind: kind, motionState: state })
  return {
    ...createSetters({ clock: env.clock, kind, shown, painter: () => painter }),
    ready: build().catch(() => {
      // Also closes a picture that was opened before the failure. `ready` thus resolves to false
      // and does not reject.
      end('unavailable')
      return false
    }),
    dispose: () => end('disposed'),
  }
}
