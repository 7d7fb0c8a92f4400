/** A hurried finger comes down again this soon and this near. */
const AGAIN_MS = 350
const NEAR_PX = 25
/** A busy page hears of a contact late: its own time decides, and this only ends the watch. */
const LONGEST_WATCH_MS = 600

export type Tap = Pick<PointerEvent, 'clientX' | 'clientY' | 'timeStamp'>

/**
 * Call it when a tap has taken away what it had landed on. What comes into view in its place hears nothing of a second
 * tap, which was meant for the same button. Keys and taps elsewhere pass.
 */
export function ignoreSecondTap(page: Document, first: Tap): void {
  let isDown = false

  // Lanes and stopwatch act on the contact itself, before there is a click.
  const onContact = (event: PointerEvent) => {
    if (event.timeStamp - first.timeStamp > AGAIN_MS) return stop()
    if (Math.hypot(event.clientX - first.clientX, event.clientY - first.clientY) > NEAR_PX) return
    isDown = true
    event.stopPropagation()
  }
  const onClick = (event: MouseEvent) => {
    // A keyboard's click has no count.
    if (!isDown || event.detail === 0) return
    event.preventDefault()
    event.stopPropagation()
    stop()
  }
  function stop(): void {
    page.removeEventListener('pointerdown', onContact, true)
    page.removeEventListener('click', onClick, true)
  }
  page.addEventListener('pointerdown', onContact, true)
  page.addEventListener('click', onClick, true)
  setTimeout(stop, LONGEST_WATCH_MS)
}
