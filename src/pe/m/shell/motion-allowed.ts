/** The teacher, the system and the phone's speed have nothing against movement. */
export function motionAllowed(): boolean {
  return (
    !window.matchMedia('(prefers-reduced-motion: reduce)').matches &&
    !document.hidden &&
    !document.documentElement.classList.contains('pe-lowperf')
  )
}
