/**
 * Run inside a page: the teacher switches to another app. Test browsers keep every page visible, so the page
 * is told what a phone would tell it. Both functions stand alone, because they also travel as text.
 */
export function leavePage(): void {
  const hidden = { configurable: true, get: () => true }
  Object.defineProperty(document, 'hidden', hidden)
  Object.defineProperty(document, 'visibilityState', { ...hidden, get: () => 'hidden' })
  Object.defineProperty(document, 'hasFocus', { configurable: true, value: () => false })
  window.dispatchEvent(new Event('blur'))
  document.dispatchEvent(new Event('visibilitychange', { bubbles: true }))
}

/** Run inside a page that was left: the teacher is back. */
export function returnToPage(): void {
  for (const name of ['hidden', 'visibilityState', 'hasFocus']) Reflect.deleteProperty(document, name)
  document.dispatchEvent(new Event('visibilitychange', { bubbles: true }))
  window.dispatchEvent(new Event('focus'))
}
