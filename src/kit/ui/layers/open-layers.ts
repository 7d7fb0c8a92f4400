import { isShown } from '../is-shown.ts'

const anyLayer = 'dialog[open], [role="dialog"], [aria-modal="true"]'
const reachable = 'a[href], button, input, select, textarea, summary, [tabindex]'

const closers = new WeakMap<Element, () => void>()
let pushed = 0

/**
 * Call it when a sheet or dialog has come over the page. Until the returned function is called, the focus
 * stays in it, Escape and the way back call `close`, and the page beneath stands still; then the focus
 * returns to where it was.
 */
export function pushLayer(layer: HTMLElement, close: () => void): () => void {
  const before = document.activeElement
  const onKey = (event: KeyboardEvent) => {
    if (event.defaultPrevented || event.isComposing || topLayer() !== layer) return
    if (event.key === 'Escape') {
      event.preventDefault()
      close()
    }
    if (event.key === 'Tab') keepInside(layer, event)
  }
  closers.set(layer, close)
  document.addEventListener('keydown', onKey)
  holdPage(+1)
  if (!layer.contains(before)) layer.focus({ preventScroll: true })

  return () => {
    closers.delete(layer)
    document.removeEventListener('keydown', onKey)
    holdPage(-1)
    const now = document.activeElement
    const free = !now || now === document.body || layer.contains(now)
    if (free && before instanceof HTMLElement) before.focus({ preventScroll: true })
  }
}

/**
 * Closes what lies on top of the page, whoever put it there, and says whether there was anything. Something
 * that refuses to close counts too: the way back goes no further.
 */
export function closeTopLayer(): boolean {
  const layer = topLayer()
  if (!layer) return false
  const close = closers.get(layer)
  if (close) close()
  else if (layer instanceof HTMLDialogElement) {
    if (layer.dispatchEvent(new Event('cancel', { cancelable: true }))) layer.close()
  } else layer.querySelector<HTMLElement>('.cancel, [aria-label^="关闭"], [id$="-close"]')?.click()
  return true
}

export const hasOpenLayer = (): boolean => topLayer() !== undefined

function topLayer(): Element | undefined {
  return [...document.querySelectorAll(anyLayer)].filter(isShown).at(-1)
}

function keepInside(layer: HTMLElement, event: KeyboardEvent): void {
  const stops = [...layer.querySelectorAll<HTMLElement>(reachable)].filter(
    (element) => element.tabIndex >= 0 && !element.matches(':disabled') && isShown(element),
  )
  const [first, last] = [stops[0], stops.at(-1)]
  const now = document.activeElement
  const leaving = event.shiftKey ? now === first || now === layer : now === last
  if (!leaving && layer.contains(now)) return
  event.preventDefault()
  ;(event.shiftKey ? last : first)?.focus()
}

function holdPage(change: 1 | -1): void {
  pushed += change
  document.documentElement.style.overflow = pushed > 0 ? 'hidden' : ''
}
