/**
 * Puts the stopwatch back under the finger after the strip has come or gone, but never beneath the strip. `top`: where
 * it stood before.
 */
export function putStopwatchBack(stopwatch: Element, top: number): void {
  const now = stopwatch.getBoundingClientRect()
  const strip = document.querySelector('.run-strip')?.getBoundingClientRect()
  const isInTheWay = strip && strip.right > now.left && top + now.height > 0
  scrollBy(0, now.top - (isInTheWay ? Math.max(top, strip.bottom) : top))
}

/** Brings the students to the top of the screen: those of the run roster, or else what the page has marked. */
export function showStudents(): void {
  const roster = document.querySelector('.rr-students')
  if (roster) roster.scrollIntoView({ block: 'start' })
  else document.querySelector('[data-after-run]')?.scrollIntoView({ block: 'nearest' })
  // In a girls' run the boys may fill the screen, and so may the groups before this one.
  const cells = [...(roster?.parentElement?.querySelectorAll('.m-stu') ?? [])]
  const firstRunner = cells.find((cell) => !cell.classList.contains('off'))
  if (firstRunner !== cells[0]) firstRunner?.scrollIntoView({ block: 'center' })
}
