/** Whether an element is drawn at all, be it covered or scrolled out of sight. */
export function isShown(element: Element): boolean {
  return element.getClientRects().length > 0 && getComputedStyle(element).visibility === 'visible'
}
