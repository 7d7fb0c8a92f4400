import type { Stop } from '../../../../kit/env/env.ts'

/** Hears each uncaught error of the page that is worth telling the teacher. */
export function onUncaughtError(errors: EventTarget, tell: (error: ErrorEvent) => void): Stop {
  const hear = (event: Event) => {
    const error = event as ErrorEvent
    if (!isSizesToFollow(error)) tell(error)
  }
  errors.addEventListener('error', hear)
  return () => errors.removeEventListener('error', hear)
}

/**
 * Browsers report it as an error when a size changes while sizes are being told, though all that happens is that
 * the rest follows in the next frame. How the sentence ends depends on the browser's age.
 */
const isSizesToFollow = ({ message }: Partial<ErrorEvent>) => !!message?.startsWith('ResizeObserver loop ')
