/** Coming back from the chooser, the window has its focus before the field has its file. */
const FILE_LAG_MS = 1500

/**
 * Opens the system's chooser; call it within a tap. Gives nothing when the teacher cancels, also in the older
 * web views that never say so: there, a return to the page without a file counts as that.
 */
export function chooseFile(accept: string, capture?: 'user' | 'environment'): Promise<File | undefined> {
  const field = Object.assign(document.createElement('input'), { type: 'file', accept, hidden: true })
  if (capture) field.setAttribute('capture', capture)
  const listening = new AbortController()
  const { signal } = listening
  let timer: ReturnType<typeof setTimeout> | undefined

  return new Promise((resolve) => {
    const end = () => {
      clearTimeout(timer)
      listening.abort()
      field.remove()
      resolve(field.files?.[0])
    }
    const endSoon = () => {
      clearTimeout(timer)
      if (!document.hidden) timer = setTimeout(end, FILE_LAG_MS)
    }
    field.addEventListener('change', end, { signal })
    field.addEventListener('cancel', end, { signal })
    if (!tellsOfCancelling()) {
      addEventListener('focus', endSoon, { signal })
      document.addEventListener('visibilitychange', endSoon, { signal })
    }
    document.body.append(field)
    field.click()
  })
}

/** The event cannot be asked for: `oncancel` is older, for dialogs. Popovers came just after it, everywhere. */
const tellsOfCancelling = () => 'popover' in HTMLElement.prototype
