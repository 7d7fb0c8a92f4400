import type { Stop } from '../../kit/env/env.ts'

const DIALOG = 'dialog[open], [role="dialog"], .modal-backdrop, .wiz-mask.on'
const TELLING: MutationObserverInit = {
  subtree: true,
  childList: true,
  attributeFilter: ['class', 'style', 'hidden', 'open', 'role', 'aria-hidden', 'aria-modal'],
}

/**
 * Tells whether a dialog is open on the page or in one of its frames, now and at every change around. What
 * lies in `own` does not count.
 */
export function watchDialogs(own: Element, tell: (open: boolean) => void): Stop {
  const watched = new Map<Document, Stop>()

  function check(): void {
    const pages = readablePages(document)
    for (const [page, stop] of watched) {
      if (pages.includes(page)) continue
      stop()
      watched.delete(page)
    }
    for (const page of pages) if (!watched.has(page)) watched.set(page, watch(page))
    tell(
      pages.some((page) =>
        [...page.querySelectorAll(DIALOG)].some((one) => !own.contains(one) && isOpen(one)),
      ),
    )
  }

  function watch(page: Document): Stop {
    const observer = new MutationObserver((changes) => {
      if (changes.some(({ target }) => !own.contains(target))) check()
    })
    observer.observe(page, TELLING)
    // Only frames matter here: their pages come later than they do.
    page.addEventListener('load', check, true)
    return () => {
      observer.disconnect()
      page.removeEventListener('load', check, true)
    }
  }

  check()
  return () => {
    for (const stop of watched.values()) stop()
    watched.clear()
  }
}

/** The page and those in its visible frames, as far as their origin lets us look. */
function readablePages(page: Document): Document[] {
  const inside = [...page.querySelectorAll('iframe')].flatMap((frame) => {
    const content = hasSize(frame) ? frame.contentDocument : null
    return content ? readablePages(content) : []
  })
  return [page, ...inside]
}

/** A dialog that still fades in is open already. */
function isOpen(element: Element): boolean {
  const style = element.ownerDocument.defaultView?.getComputedStyle(element)
  return !element.hasAttribute('hidden') && hasSize(element) && style?.visibility !== 'hidden'
}

function hasSize(element: Element): boolean {
  const { width, height } = element.getBoundingClientRect()
  return width > 0 && height > 0
}
