const ID = 'pe-tour-css'

/**
 * Makes sure that the page has the tours' styles. True when they are there; otherwise `settled` is told
 * whether they have come. After a failure the next call tries again.
 */
export function loadSheet(address: string, settled: (loaded: boolean) => void): boolean {
  const present = document.getElementById(ID)
  const link = present instanceof HTMLLinkElement ? present : document.createElement('link')
  if (link.sheet) return true
  link.addEventListener('load', () => settled(true), { once: true })
  link.addEventListener('error', () => {
    link.remove()
    settled(false)
  })
  if (link !== present) {
    link.id = ID
    link.rel = 'stylesheet'
    link.href = address
    document.head.append(link)
  }
  return false
}
