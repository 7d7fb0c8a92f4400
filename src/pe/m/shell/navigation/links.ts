interface Leaving {
  /** A link to another place was tapped and will be followed. */
  forward(address: string): void
  /** The page's back link was tapped, and the page has let it pass. */
  back(address: string): void
}

/** Hears every tap on a link that is about to leave the page. */
export function followLinks({ forward, back }: Leaving): void {
  document.addEventListener('click', (event) => {
    const link = event.target instanceof Element ? event.target.closest('a') : null
    if (!link?.href || event.defaultPrevented || opensElsewhere(event, link)) return
    if (link.classList.contains('m-back')) {
      event.preventDefault()
      back(link.href)
    } else forward(link.href)
  })
}

function opensElsewhere(event: MouseEvent, link: HTMLAnchorElement): boolean {
  const { button, metaKey, ctrlKey, shiftKey, altKey } = event
  const held = button !== 0 || metaKey || ctrlKey || shiftKey || altKey
  return held || link.hasAttribute('target') || link.hasAttribute('download')
}
