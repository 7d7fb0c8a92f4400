import type { Clock, Stop } from '../../../../kit/env/env.ts'

/** How long after the load the browser may still want to restore where the page was scrolled to. */
const RESTORING_MS = 1000

let atLoad: (() => void) | undefined
let waiting = false

/**
 * Brings the save button into view when the field is tapped, and once after the page has loaded with input in the
 * field. Never on a key press: a press could land on the button that just came up.
 */
export function revealSave(
  clock: Pick<Clock, 'after' | 'frame'>,
  field: HTMLInputElement,
  button: string,
  onScrolled: () => void,
): Stop {
  const reveal = (): boolean => {
    const save = document.querySelector(button)
    if (!save || !isCovered(save)) return false
    save.scrollIntoView({ block: 'nearest' })
    onScrolled()
    return true
  }
  const afterLoad = () => {
    const restores = history.scrollRestoration === 'auto'
    if (!field.value || !reveal() || !restores) return
    history.scrollRestoration = 'manual'
    clock.after(RESTORING_MS, () => {
      history.scrollRestoration = 'auto'
    })
  }
  field.addEventListener('click', reveal)
  atLoad = afterLoad
  waitForLoad(clock)
  return () => {
    field.removeEventListener('click', reveal)
    if (atLoad === afterLoad) atLoad = undefined
  }
}

/** All fields of a page share one look after its load; the field that was mounted last gets it. */
function waitForLoad(clock: Pick<Clock, 'frame'>): void {
  if (waiting) return
  waiting = true
  const look = () => clock.frame(() => atLoad?.())
  if (document.readyState === 'complete') look()
  else addEventListener('load', look, { once: true })
}

function isCovered(element: Element): boolean {
  const { bottom } = element.getBoundingClientRect()
  const bar = document.querySelector('.m-foot')?.getBoundingClientRect()
  const barStands = bar && bar.height > 0 && Math.abs(bar.bottom - innerHeight) <= 1
  return bottom > (barStands ? bar.top : innerHeight)
}
