/*
 * Builds the floating lap button in a box of its own on the body, and turns presses into laps or
 * drags. Touching holds a lap; lifting takes it, unless the finger has moved far enough to count
 * as a drag, which drops it and moves the button instead. Settings, the present spot and the open
 * flag live in the closure, and changes pass through one path that stores, redraws and
 * repositions. Drawing comes before measuring, since both the button and its panel are placed by
 * their laid-out boxes.
 */
import { render } from 'preact'
import type { Box, Size } from '../../../../kit/box.ts'
import type { Clock, KeyStore } from '../../../../kit/env/env.ts'
import type { HeldLap } from '../stopwatch/shared.ts'
import { isSwipe } from '../swipe.ts'
import { createTapReader, type Instant } from '../tap-instant.ts'
import { LapButton } from './button.tsx'
import {
  fittingSize,
  insideView,
  placeButton,
  placeSettings,
  type Spot,
  type Surroundings,
  sizeLimits,
} from './placement.ts'
import { type FabSettings, FIRST_OPACITY, keepFabSettings, readFabSettings } from './settings.ts'

/** The button for laps, floating over the page while a timing runs. */
export interface LapFab {
  /**
   * Calling it with true again leaves a standing button alone, but builds a new one if the box has
   * been detached from the page.
   */
  show(active: boolean): void
  /** Finds its place anew, for pages that have drawn one for it since. */
  place(): void
}

interface Deps {
  clock: Clock
  settings: KeyStore
  lap: (at: Instant) => void
  /** A finger is down on the button: that is a lap unless it drags. */
  holdLap: (at: Instant) => HeldLap
}

/**
 * One record for each pointer that is down. The coordinates and `from` are those of the first
 * touch and stay fixed during a drag.
 */
interface Finger {
  lap: HeldLap
  x: number
  y: number
  from: Spot
  drags: boolean
}

const EDGE_PX = 16

export function createLapFab({ clock, settings: store, lap, holdLap }: Deps): LapFab {
  const taps = createTapReader(clock)
  const fingers = new Map<number, Finger>()
  let box: HTMLElement | undefined
  let settings: FabSettings
  let spot: Spot
  let settingsOpen = false

  // The kept size is fitted on each use and not overwritten: 195 shrinks to 150 in a view 300 wide
  // and returns to 195 when the view is 390 wide again.
  const size = () => fittingSize(settings.size, viewSize())

  function build(): void {
    remove()
    settings = readFabSettings(store, viewSize())
    spot = firstSpot()
    settingsOpen = false
    fingers.clear()
    box = document.createElement('div')
    box.id = 'sw-fab'
    document.body.append(box)
    window.addEventListener('resize', place)
    place()
    // The page draws a place for the button only now that a timing runs.
    clock.frame(place)
  }

  function remove(): void {
    window.removeEventListener('resize', place)
    if (!box) return
    // Rendering null unmounts the Preact tree; removing the box alone would leave it mounted.
    render(null, box)
    box.remove()
    box = undefined
  }

  function draw(): void {
    if (!box) return
    box.style.setProperty('--sw-fab-size', `${size()}px`)
    render(
      <LapButton
        size={size()}
        opacity={settings.opacity}
        docked={!settings.spot && dockOnPage() !== undefined}
        limits={sizeLimits(viewSize())}
        settingsOpen={settingsOpen}
        onDown={touch}
        onMove={follow}
        onUp={lift}
        onCancel={({ pointerId }) => {
          // A drag has dropped its lap already.
          letGo(pointerId)?.lap.take()
        }}
        onClick={(event) => {
          const at = taps.clicked(event)
          if (at) lap(at)
        }}
        onGear={toggleSettings}
        onSize={(next) => change({ size: next })}
        onSized={placePanel}
        onOpacity={(opacity) => change({ opacity })}
        onReset={reset}
      />,
      box,
    )
  }

  function place(): void {
    if (!box) return
    // Whoever closes a view may have taken the button away with it.
    if (box.isConnected) {
      // The panel is placed from `spot`, so the button has to settle first.
      settle()
      placePanel()
    } else remove()
  }

  function settle(): void {
    draw()
    move(placeButton(spot, size(), settings.spot, surroundings(size(), settings.spot)))
  }

  function move(to: Spot): void {
    spot = insideView(to, size(), viewSize())
    if (box) Object.assign(box.style, { left: `${spot.left}px`, top: `${spot.top}px` })
  }

  function touch(event: PointerEvent): void {
    if (event.button !== 0) return
    const button = event.currentTarget as HTMLElement
    // Capture keeps move and up events coming to the button after the pointer has left it, as in a
    // quick drag.
    button.setPointerCapture(event.pointerId)
    const held = holdLap(taps.touched(event))
    fingers.set(event.pointerId, { lap: held, x: event.clientX, y: event.clientY, from: spot, drags: false })
  }

  function follow({ pointerId, clientX, clientY }: PointerEvent): void {
    const finger = fingers.get(pointerId)
    if (!finger) return
    const [dx, dy] = [clientX - finger.x, clientY - finger.y]
    // Once a drag, it stays one, even if the finger comes back to where it started.
    if (!finger.drags && !isSwipe(dx, dy)) return
    finger.drags = true
    // Runs again on each further move, so `drop` has to bear repeated calls.
    finger.lap.drop()
    box?.setAttribute('data-dragging', 'true')
    // Adds the whole distance to the starting spot, not a step to the last one: from left 16, a
    // finger 40 to the right puts the button at 56, however many events came between.
    move({ left: finger.from.left + dx, top: finger.from.top + dy })
  }

  function lift(event: PointerEvent): void {
    taps.lifted(event)
    const finger = letGo(event.pointerId)
    if (finger?.drags) {
      change({ spot: { left: Math.round(spot.left), top: Math.round(spot.top) } })
      placePanel()
    } else finger?.lap.take()
  }

  // Forgets the finger as it returns it, so a second lift or cancel for the same pointer finds
  // nothing and cannot take the lap again.
  function letGo(pointerId: number): Finger | undefined {
    const finger = fingers.get(pointerId)
    fingers.delete(pointerId)
    if (finger?.drags) box?.removeAttribute('data-dragging')
    return finger
  }

  // Leaves the panel where it is, because the slider being moved is inside it; `onSized` places
  // the panel afterwards.
  function change(next: Partial<FabSettings>): void {
    settings = { ...settings, ...next }
    keepFabSettings(store, settings)
    settle()
  }

  function reset(): void {
    const { width, height } = viewSize()
    // Set before `change`, which settles the button from this spot once no chosen one is left.
    spot = firstSpot()
    change({ spot: undefined, size: Math.round(Math.min(width, height) * 0.3), opacity: FIRST_OPACITY })
    placePanel()
  }

  function toggleSettings(): void {
    settingsOpen = !settingsOpen
    // The panel must be visible before it is placed: while hidden it measures 0 by 0.
    draw()
    placePanel()
    // Closing hides the panel and whatever had the focus in it, so the focus goes back to the
    // gear.
    if (!settingsOpen) box?.querySelector<HTMLElement>('.sw-gear')?.focus()
  }

  function placePanel(): void {
    const panel = box?.querySelector<HTMLElement>('#sw-fab-settings')
    const gear = box?.querySelector('.sw-gear')
    if (!panel || !gear || !settingsOpen) return
    const own = { ...spot, width: size(), height: size() }
    const panelSize = { width: panel.offsetWidth, height: panel.offsetHeight }
    const from = boxOf(gear)
    const { left, top } = placeSettings(own, from, panelSize, viewSize())
    // The gear's centre in the panel's own coordinates: a centre at 330, 426 and a panel at 138,
    // 172 give 192px 254px.
    const origin = `${from.left + from.width / 2 - left}px ${from.top + from.height / 2 - top}px`
    Object.assign(panel.style, { left: `${left}px`, top: `${top}px`, transformOrigin: origin })
  }

  return {
    show(active) {
      if (!active) remove()
      else if (!box?.isConnected) build()
    },
    place,
  }
}

function viewSize(): Size {
  return { width: window.innerWidth || 390, height: window.innerHeight || 844 }
}

function firstSpot(): Spot {
  const keypad = document.querySelector('.score-keypad, #fitness-keypad')
  return { left: EDGE_PX, top: keypad ? 96 : Math.round(viewSize().height * 0.3) }
}

function dockOnPage(): HTMLElement | undefined {
  return document.querySelector<HTMLElement>('[data-sw-dock]') ?? undefined
}

function surroundings(size: number, chosen: Spot | undefined): Surroundings {
  const dock = dockOnPage()
  // Hiding and sizing come before the measuring below, so the box reflects both. A hidden dock has
  // no client rects and is reported as undefined.
  if (dock) dock.hidden = chosen !== undefined
  dock?.style.setProperty('--lap-size', `${size}px`)
  return {
    view: viewSize(),
    dock: dock && dock.getClientRects().length > 0 ? boxOf(dock) : undefined,
    halves: [...document.querySelectorAll('.m-sw-tap-zone')].map(boxOf),
    headerEnd: document.querySelector('.m-top, .timer-head')?.getBoundingClientRect().bottom,
    footerStart: document.querySelector('.m-foot')?.getBoundingClientRect().top,
  }
}

function boxOf(element: Element): Box {
  const { left, top, width, height } = element.getBoundingClientRect()
  return { left, top, width, height }
}
