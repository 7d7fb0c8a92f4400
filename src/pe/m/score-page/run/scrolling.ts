/**
 * Puts the stopwatch back under the finger after something above it has come or gone. At its head the page cannot be
 * scrolled back any further: there it keeps room until the students are shown.
 */
export function putStopwatchBack(stopwatch: Element, top: number): void {
  const now = () => stopwatch.getBoundingClientRect().top
  keepRoom(0)
  scrollBy(0, now() - top)
  keepRoom(Math.max(0, top - now()))
}

/** Where the stopwatch may stand that stood at `top`: as before, but never beneath the strip. */
export function clearOfStrip(stopwatch: Element, top: number): number {
  const { left, height } = stopwatch.getBoundingClientRect()
  const strip = document.querySelector('.run-strip')?.getBoundingClientRect()
  const isInTheWay = strip && strip.right > left && top + height > 0
  return isInTheWay ? Math.max(top, strip.bottom) : top
}

/** Brings the students to the top of the screen: those of the run roster, or else what the page has marked. */
export function showStudents(): void {
  keepRoom(0)
  const roster = document.querySelector('.rr-students')
  if (roster) roster.scrollIntoView({ block: 'start' })
  else document.querySelector('[data-after-run]')?.scrollIntoView({ block: 'nearest' })
  // In a girls' run the boys may fill the screen, and so may the groups before this one.
  const cells = [...(roster?.parentElement?.querySelectorAll('.m-stu') ?? [])]
  const firstRunner = cells.find((cell) => !cell.classList.contains('off'))
  if (firstRunner !== cells[0]) firstRunner?.scrollIntoView({ block: 'center' })
}

/** Every element inherits what is set here, so where nothing changes nothing is set. */
export function keepRoom(px: number): void {
  const { style } = document.documentElement
  if (px) style.setProperty('--run-room', `${px}px`)
  else style.removeProperty('--run-room')
}
