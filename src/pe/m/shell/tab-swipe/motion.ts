import { motionAllowed } from '../feedback/motion-allowed.ts'
import { sideOf } from './rules.ts'

/** Moves the panels of the home page. One thing moves at a time. */
export interface PanelMotion {
  /** The panel follows the finger. */
  follow(panel: HTMLElement, shift: number): void
  springBack(panel: HTMLElement, shift: number): void
  /** The shown panel comes in from the side where its tab lies. */
  enter(from: string, to: string): void
  /** Everything stands where it belongs, at once. */
  settle(): void
}

const PULSE = { transform: ['scale(0.9)', 'scale(1.1)', 'scale(1)'], offset: [0, 0.55, 1] }

export const shownPanel = () => document.querySelector<HTMLElement>('[data-panel]:not([hidden])')

export function createPanelMotion(): PanelMotion {
  let running: Animation[] = []

  function settle(): void {
    for (const animation of running) animation.cancel()
    running = []
  }

  return {
    follow(panel, shift) {
      if (motionAllowed()) panel.style.transform = `translateX(${shift}px)`
    },
    springBack(panel, shift) {
      panel.style.transform = ''
      if (!motionAllowed()) return
      const frames = { transform: [`translateX(${shift}px)`, 'translateX(0)'] }
      running = [panel.animate(frames, { duration: 145, easing: 'cubic-bezier(.2, .7, .3, 1)' })]
    },
    enter(from, to) {
      settle()
      const panel = shownPanel()
      if (!from || from === to || !panel || !motionAllowed()) return
      const start = sideOf(from, to) * Math.min(40, 0.09 * window.innerWidth)
      const frames = { transform: [`translateX(${start}px)`, 'translateX(0)'], opacity: [0.74, 1] }
      running = [panel.animate(frames, { duration: 205, easing: 'cubic-bezier(.16, .72, .25, 1)' })]
      const icon = document.querySelector('.m-tabs [aria-current="page"] .m-icon')
      if (icon) running.push(icon.animate(PULSE, { duration: 200, easing: 'ease-out' }))
    },
    settle,
  }
}
