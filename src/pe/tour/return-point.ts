/** Remembers where the teacher was on the page, and gives the way back there. */
export function holdPlace(): () => void {
  const { scrollX: left, scrollY: top } = window
  const { href } = location
  const focused = document.activeElement
  return () => {
    if (location.href !== href) return
    if (focused instanceof HTMLElement && focused.isConnected && focused !== document.body) {
      focused.focus({ preventScroll: true })
    }
    window.scrollTo({ left, top, behavior: 'instant' })
  }
}
