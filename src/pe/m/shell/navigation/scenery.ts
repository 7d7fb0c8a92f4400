import type { PageWorld } from '../../../../kit/env/env.ts'
import { motionAllowed } from '../feedback/motion-allowed.ts'

const DEPTH_PX = 6
/** A page that still loads, or times somebody, is left alone. */
const BUSY = '[aria-busy="true"], .m-wait, #sw-fab'

/** Lets the header stand out from what is scrolled beneath it. */
export function followScroll(page: Pick<PageWorld, 'on'>): void {
  let deep = false
  const look = () => {
    if (window.scrollY > DEPTH_PX === deep) return
    deep = !deep
    document.body.classList.toggle('pe-scroll-depth', deep)
  }
  window.addEventListener('scroll', look, { passive: true })
  // Not before: asked earlier, the browser would lay out a page that is about to be drawn anew.
  page.on('pageshow', look)
}

/** A page reached from another one of the app comes in softly; `fromApp`: it was opened from there. */
export function fadeIn(fromApp: boolean, restored: boolean): void {
  const content = document.querySelector('main')
  if (!content || !(restored || fromApp) || document.querySelector(BUSY) || !motionAllowed()) return
  content.animate({ opacity: [0.76, 1] }, { duration: 155, easing: 'ease-out' })
}
