/** A hurried finger comes down again this soon and this near. */
const AGAIN_MS = 350
const NEAR_PX = 25

export type Tap = Readonly<Pick<PointerEvent, 'clientX' | 'clientY' | 'timeStamp'>>

/**
 * Call it when a tap has taken away what it had landed on. What comes into view in its place hears nothing of a second
 * tap, which was meant for the same button. Keys and taps elsewhere pass.
 */
export function ignoreSecondTap(page: Document, first: Tap): void {
  let isSecond = false

  // Lanes and stopwatch act on the contact itself, before there is a click. A busy page hears of it late: its own time
  // decides.
  const onContact = (event: PointerEvent) => {
    const isSoon = Math.abs(event.timeStamp - first.timeStamp) <= AGAIN_MS
    const distance = Math.hypot(event.clientX - first.clientX, event.clientY - first.clientY)
    isSecond = isSoon && distance <= NEAR_PX
    if (isSecond) event.stopPropagation()
    else if (!isSoon) stop()
  }
  const onClick = (event: MouseEvent) => {
    // A keyboard's click has no count.
    if (!isSecond || event.detail === 0) return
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
}
