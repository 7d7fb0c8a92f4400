/** A stand-in of the app cannot serve from the real one's address: the site is built with its own, `VITE_APP_ORIGIN`. */
const STAND_IN_ORIGIN: unknown = import.meta.env?.['VITE_APP_ORIGIN']

/** Whether a page comes from the phone app's own files, and not from a computer. */
export function isAppOrigin({ origin, protocol, hostname, port }: URL): boolean {
  return origin === STAND_IN_ORIGIN || (hostname === 'localhost' && port === '' && protocol !== 'http:')
}
