import type { Stop } from '../../../../kit/env/env.ts'
import { onUncaughtError } from './uncaught.ts'

/** What an uncaught error is told by. Any of it may be missing. */
type PageError = Partial<Pick<ErrorEvent, 'message' | 'filename' | 'lineno'>>

/** What went wrong and where, short enough for a photo sent to whoever can mend it. */
export function errorLine(error: PageError): string {
  return `JS: ${error.message ?? ''} ${errorPlace(error)}`
}

/** Where it went wrong, such as `@rollcall.js:12`. */
export function errorPlace({ filename = '', lineno }: Omit<PageError, 'message'>): string {
  // The address of the page itself may end in the pairing code: only the file's name is shown.
  const [path = ''] = filename.split(/[?#]/)
  return `@${path.slice(path.lastIndexOf('/') + 1)}:${lineno || '?'}`
}

/**
 * Shows each uncaught error on top of the page, so that a half-drawn page explains itself. Needs nothing
 * of the page: neither its styles nor its modules.
 */
export function showErrors(page: Document, errors: EventTarget): Stop {
  return onUncaughtError(errors, (error) => {
    const banner = page.createElement('div')
    banner.setAttribute('role', 'alert')
    banner.textContent = errorLine(error)
    banner.style.cssText = look
    const place = page.body ?? page.documentElement
    place.append(banner)
  })
}

// It lies over the way back, and nobody can close it: taps go through.
const look = `
  position: fixed; top: calc(10px + env(safe-area-inset-top, 0px)); left: 12px; right: 12px;
  z-index: 2147483646; padding: 10px 14px; border-radius: 16px; background: #a8111d; color: #fff;
  font: bold 13px/1.4 sans-serif; word-break: break-all; pointer-events: none;`
