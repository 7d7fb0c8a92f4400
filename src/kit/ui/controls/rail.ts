/** What a rail of chips fades out at an end where chips are cut off, and a little more. */
const MARGIN = 40

/** Tells the style at which ends of the rail chips are cut off. */
export function markMore(rail: HTMLElement): void {
  rail.toggleAttribute('data-more-left', rail.scrollLeft > 2)
  rail.toggleAttribute('data-more-right', rail.scrollWidth - rail.clientWidth - rail.scrollLeft > 2)
}

/** Scrolls the rail, never the page, until the chip stands in it whole. */
export function bringIn(rail: HTMLElement, chip: Element, behavior: ScrollBehavior = 'auto'): void {
  const [outer, inner] = [rail.getBoundingClientRect(), chip.getBoundingClientRect()]
  const [before, after] = [inner.left - outer.left - MARGIN, inner.right - outer.right + MARGIN]
  const left = before < 0 ? before : Math.max(after, 0)
  if (left) rail.scrollBy({ left, behavior })
}
