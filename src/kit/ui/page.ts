import './page.css'

/**
 * What every page begins with: its looks, and that it is found again as it was left. When WebKit brings a page
 * back, it empties each field that it must not fill in itself, though the page still works with the text, and it
 * begins at the top where the page scrolls by itself.
 */
let scrolled = 0

// This comes after `pagehide`, when some pages clear their fields: what is gone must not come back.
document.addEventListener('visibilitychange', () => {
  if (!document.hidden) return
  scrolled = scrollY
  const fields = document.querySelectorAll<HTMLInputElement>('input[autocomplete=off]:not([type=password])')
  for (const field of fields) field.defaultValue = field.value
})
addEventListener('pageshow', ({ persisted }) => {
  if (persisted) scrollTo(0, scrolled)
})
